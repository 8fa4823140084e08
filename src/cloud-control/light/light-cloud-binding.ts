/** A light strip of this phone that is bound to the cloud. */
export type LightCloudBinding = {
  accountId: string | null
  localDeviceId: string
  cloudDeviceId: string
  yardId: string
  /** As the cloud last saw it. Only for diagnostics: an "offline" strip is commanded all the same. */
  presence: 'online' | 'offline' | 'unknown'
}
