// While a strip's firmware is updated, the updater alone may talk to it.

const updatingDeviceIds = new Set<string>()

export const isLightOtaExclusive = (deviceId: string) => updatingDeviceIds.has(deviceId)

/** Gives the function that ends it. */
export function beginLightOtaExclusivity(deviceId: string): () => void {
  if (updatingDeviceIds.has(deviceId)) throw new Error('ota_already_running')
  updatingDeviceIds.add(deviceId)
  let isReleased = false
  return () => {
    if (!isReleased) updatingDeviceIds.delete(deviceId)
    isReleased = true
  }
}
