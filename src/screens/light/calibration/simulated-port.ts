// The app doesn't use this yet.

import { useMemo } from 'react'
import { useDevicesStore } from '../../../state/devices'
import { isMockLightStripDevice, useMockLightStripStore } from '../../../state/preview'
import type { LengthCalibrationPort } from './light-length-calibration'
import { type StripLinkView, useConnectedPort } from './strip-link'

/** The simulated strip is always there, and tells its length at once. */
export function usePortOfAnyStrip(view: StripLinkView): LengthCalibrationPort | null {
  const { lightId: deviceId, canEdit } = view
  const hub = useDevicesStore()
  const strip = useMockLightStripStore()
  // Hooks may not be called conditionally, so the port of a real connection is made on each render
  // too, even where the simulated one is returned.
  const connected = useConnectedPort(view)
  const simulated = useMemo<LengthCalibrationPort>(
    () => ({
      read: async () => strip.getState().readLengthConfiguration(),
      async execute(action, parameters) {
        // Reading stays open to those who may not edit. As the method is async, the throw becomes
        // a rejected promise, which the calibration catches while it runs an operation and puts
        // into its state as the error.
        if (!canEdit) throw new Error('forbidden')
        return hub.getState().execute({ deviceId }, action, parameters, 'ble')
      },
    }),
    [deviceId, canEdit, hub, strip],
  )
  return isMockLightStripDevice(deviceId) ? simulated : connected
}
