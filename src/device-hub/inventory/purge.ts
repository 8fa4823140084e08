/*
 * Clears a removed device from the hub's values and the runtime's memory, without touching
 * storage. What is known by cloud id goes first, which also serves a device without a local
 * record; what is kept under the local id follows.
 */
import type { ByDevice } from '../hub'
import type { HubBase } from '../hub-context'
import { scopeToken } from '../runtime/device-runtime'
import { byDevice } from './by-device'
import type { RemovedDevice } from './inventory'

export function purgeRemovedDevice(
  { scopes, runtime, runtimeStore, get, set }: HubBase,
  { scope, cloudDeviceId, device, binding }: RemovedDevice,
) {
  // The role may have changed since.
  if (scopes.key() !== scope.key) return
  const { cloudDevices, cloudDeviceDetails, cloudDeviceDetailLoading } = get()
  // Details are found by their key or by the cloud id inside them, so an entry filed under another
  // key goes too, along with its loading flag.
  const idsWithDetail = Object.keys(cloudDeviceDetails).filter(
    (id) => id === device?.id || cloudDeviceDetails[id]?.deviceId === cloudDeviceId,
  )
  const gone = device ? [...idsWithDetail, device.id] : idsWithDetail
  set({
    cloudDevices: cloudDevices.filter((item) => item.deviceId !== cloudDeviceId),
    cloudDeviceDetails: without(cloudDeviceDetails, gone),
    cloudDeviceDetailLoading: without(cloudDeviceDetailLoading, gone),
  })
  // The runtime keeps presence by cloud id, while the hub's `cloudPresence` below is keyed by
  // local id.
  if (cloudDeviceId) runtime.cloudPresenceByDeviceId.delete(cloudDeviceId)
  if (!device) return

  runtime.stateAggregator.forget(device.id, scopeToken(scopes.capture()))
  runtime.pinChallenge.clear(device.id)
  const hub = get()
  set({
    devices: hub.devices.filter(({ id }) => id !== device.id),
    bleBindings: without(hub.bleBindings, [device.id]),
    deviceStateSnapshots: without(hub.deviceStateSnapshots, [device.id]),
    cloudPresence: without(hub.cloudPresence, [device.id]),
    cloudPower: without(hub.cloudPower, [device.id]),
    cloudPowerObservedAt: without(hub.cloudPowerObservedAt, [device.id]),
  })
  // Sessions are looked up by the peripheral's locator, which only the binding knows.
  if (binding?.peripheralLocator) runtimeStore.getState().forgetSession(binding.peripheralLocator)
}

function without<Value>(values: ByDevice<Value>, ids: readonly string[]): ByDevice<Value> {
  return byDevice(Object.entries(values).filter(([id]) => !ids.includes(id)))
}
