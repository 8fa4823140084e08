import type { CloudAccess, HubCloudClient } from '../cloud-access'

/** A build may have no backend, and a backend may lack what came later. */
export function requireCloudFamily<Name extends keyof HubCloudClient>(
  cloud: CloudAccess,
  name: Name,
): NonNullable<HubCloudClient[Name]> {
  const family = cloud.isConfigured() ? cloud.client()[name] : null
  if (!family) throw new Error('cloud_feature_unavailable')
  return family
}
