/*
 * Gathers from the stores what a calibration depends on for one light, and makes a port of it. The
 * view of the first hook is the input of the second, which keeps the same port until a part of the
 * connection or the right to edit changes. A new port makes the calibration hook begin a new
 * calibration.
 */
import { useMemo } from 'react'
import { useCorvane } from '../../../state/account'
import {
  useDeviceSessionSnapshot,
  useDevices,
  useDevicesStore,
  useNeededLinks,
  useStripConnection,
} from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { lengthCalibrationPort } from './length-calibration-port'
import type { LengthCalibrationPort } from './light-length-calibration'

/** Its `identity` changes with everything that makes an earlier calibration worthless. */
export function useStripLink(lightId: string) {
  const yardId = useCorvane(({ activeYard }) => activeYard?.id)
  const canEdit = useMayControl()
  const peripheralLocator = useDevices((hub) => hub.bleBindings[lightId]?.peripheralLocator ?? null)
  const isReady = useStripConnection(lightId) === 'ready'
  const generation = useDeviceSessionSnapshot(peripheralLocator)?.generation ?? null
  const session = useDevices((hub) => hub.getLightSession(lightId))
  useNeededLinks(lightId)
  // An attempt to connect is no connection yet: what it shows stays.
  const connection = isReady ? [peripheralLocator, generation, session !== null] : []
  // Null and undefined are joined as nothing: light "a" without a yard, which may be edited, gives
  // "a,,true" until it is connected. The session counts only by whether there is one.
  const identity = [lightId, yardId, canEdit, ...connection].join()
  return { identity, lightId, peripheralLocator, generation, session, isReady, canEdit }
}

export type StripLinkView = ReturnType<typeof useStripLink>

/** Null while the strip isn't connected. */
export function useConnectedPort(view: StripLinkView): LengthCalibrationPort | null {
  const { lightId, peripheralLocator, generation, session, isReady, canEdit } = view
  const hub = useDevicesStore()
  return useMemo(() => {
    // The generation is compared with null, so that a generation of 0 still counts as one.
    if (!isReady || !session || !peripheralLocator || generation === null) return null
    return lengthCalibrationPort({ lightId, hub, canEdit, link: { session, peripheralLocator, generation } })
  }, [lightId, peripheralLocator, generation, session, isReady, canEdit, hub])
}
