/** What a member may do in a yard; a guest only looks. */
export type YardRole = 'owner' | 'user' | 'guest'

/** A garden as the cloud knows it, with the role that the signed-in user has there. */
export type CloudYard = {
  id: string
  code: string
  name: string
  address: string | null
  /** An IANA name. */
  timeZone: string
  countryCode: string
  longitude: number | null
  latitude: number | null
  role: YardRole
  ownerId: string
  createdAt: string
  updatedAt: string
}

export type CloudArea = {
  id: string
  yardId: string
  name: string
  sortOrder: number
  createdAt: string
  updatedAt: string
}
