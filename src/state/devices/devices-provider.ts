// Hands the device hub to the screens, and to the stores of the providers inside.

import { createContext, createElement, type ReactNode, useContext, useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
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
import { files } from '../../platform/files'
import { wait } from '../../platform/wait'
import { LocalScheduleRepository } from '../../storage/local-schedule-repository'
import { useCorvaneStore } from '../account'
import { MOCK_LIGHT_STRIP_ID, useMockLightStripStore } from '../preview'

const DevicesContext = createContext<DeviceHubStore | null>(null)

export function DeviceProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const strip = useMockLightStripStore().getState()
  const [hub] = useState(() =>
    createDeviceHub({
      runtime: getDeviceRuntime(),
      runtimeStore: deviceRuntimeStore,
      account,
      simulatedStrip: { deviceId: MOCK_LIGHT_STRIP_ID, ...strip },
      cloud: sharedCloudAccess,
      credentials: secureDeviceCredentialStore,
      files,
      localSchedules: new LocalScheduleRepository(),
      createRequestId,
      now: Date.now,
      wait,
    }),
  )
  // Before the effects of the providers inside, which use the hub.
  useLayoutEffect(() => hub.start(), [hub])
  return createElement(DevicesContext, { value: hub }, children)
}

/** For providers that follow the devices without drawing anything. */
export function useDevicesStore(): DeviceHubStore {
  const hub = useContext(DevicesContext)
  if (!hub) throw new Error('useDevices 必须在 DeviceProvider 中使用')
  return hub
}

/** Redraws with every change; with `pick` only when the picked value changes. */
export function useDevices(): DeviceHub
export function useDevices<Picked>(pick: (hub: DeviceHub) => Picked): Picked
export function useDevices(pick: (hub: DeviceHub) => unknown = (hub) => hub) {
  return useStore(useDevicesStore(), pick)
}
