// Hands the device hub to the screens, and to the stores of the providers inside.

import { type ReactNode, useLayoutEffect, useState } from 'react'
import { createRequestId } from '../../cloud'
import {
  createDeviceHub,
  type DeviceHub,
  type DeviceHubStore,
  deviceRuntimeStore,
  getDeviceRuntime,
  secureDeviceCredentialStore,
  sharedCloudAccess,
} from '../../device-hub'
import { steadyNow } from '../../platform/clock'
import { files } from '../../platform/files'
import { wait } from '../../platform/wait'
import { useCorvaneStore } from '../account'
import { createStoreContext } from '../store-context'

const devices = createStoreContext<DeviceHub, DeviceHubStore>('useDevices', 'DeviceProvider')

export function DeviceProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const [hub] = useState(() =>
    createDeviceHub({
      runtime: getDeviceRuntime(),
      runtimeStore: deviceRuntimeStore,
      account,
      cloud: sharedCloudAccess,
      credentials: secureDeviceCredentialStore,
      files,
      createRequestId,
      now: steadyNow,
      wait,
    }),
  )
  // Before the effects of the providers inside, which use the hub.
  useLayoutEffect(() => hub.start(), [hub])
  return devices.provide(hub, children)
}

/** For providers that follow the devices without drawing anything. */
export const useDevicesStore = devices.useStore

export const useDevices = devices.useValues
