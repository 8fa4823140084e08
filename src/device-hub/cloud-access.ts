import { type CorvaneClient, getCorvaneClient, isSupabaseConfigured } from '../cloud'

/** A backend may lack the families that came later. */
export type HubCloudClient = Pick<CorvaneClient, 'devices' | 'light'> & Partial<CorvaneClient>

export type CloudAccess = {
  /** Ask first: a build without a backend has no client. */
  isConfigured(): boolean
  /** Ask anew for every call. */
  client(): HubCloudClient
}

export const sharedCloudAccess: CloudAccess = {
  isConfigured: () => isSupabaseConfigured,
  client: getCorvaneClient,
}
