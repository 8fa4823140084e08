export type AccountType = 'consumer' | 'installer'

export type AccountProfile = {
  id: string
  accountType: AccountType
  displayName: string | null
  avatarUrl: string | null
  email: string | null
  phone: string | null
  createdAt: string
  updatedAt: string
}
