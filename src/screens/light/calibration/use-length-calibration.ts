import { useEffect, useState, useSyncExternalStore } from 'react'
import { appState } from '../../../platform/app-state'
import { repeatWhileSeen } from '../../../platform/repeat'
import { useCorvane } from '../../../state/account'
import { useDeviceSessionSnapshot, useDevices, useDevicesStore } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { isMockLightStripDevice, useMockLightStripStore } from '../../../state/preview'
import { lengthCalibrationPort } from './length-calibration-port'
import { LightLengthCalibration, unreadStrip } from './light-length-calibration'

/** Its `identity` changes with everything that makes an earlier calibration worthless. */
export function useStripLink(lightId: string) {
  const yardId = useCorvane(({ activeYard }) => activeYard?.id)
  const canEdit = useMayControl()
  const peripheralLocator = useDevices((hub) => hub.bleBindings[lightId]?.peripheralLocator ?? null)
  const connection = useDeviceSessionSnapshot(peripheralLocator)
  const session = useDevices((hub) => hub.getLightSession(lightId))
  const isSimulated = isMockLightStripDevice(lightId)

  const isConnected = connection?.state === 'ready'
  const generation = connection?.generation ?? null
  const isReady = isSimulated || isConnected
  const identity = [lightId, peripheralLocator, generation, isReady, session !== null, yardId, canEdit].join()
  return { identity, lightId, peripheralLocator, generation, session, isSimulated, isReady, canEdit }
}

export type StripLinkView = ReturnType<typeof useStripLink>

/** One calibration for one connection. Null until it has begun. */
export function useLengthCalibration(view: StripLinkView) {
  const { lightId, peripheralLocator, generation, session, isSimulated, isReady, canEdit } = view
  const hub = useDevicesStore()
  const simulated = useMockLightStripStore()
  const [calibration, setCalibration] = useState<LightLengthCalibration | null>(null)

  useEffect(() => {
    const link =
      session && peripheralLocator && generation !== null ? { session, peripheralLocator, generation } : null
    if (!isReady || (!link && !isSimulated)) return
    const { readLengthConfiguration: readSimulated } = simulated.getState()
    const strip = link && !isSimulated ? { link } : { readSimulated }
    const begun = new LightLengthCalibration(lengthCalibrationPort({ lightId, hub, canEdit, ...strip }))
    setCalibration(begun)
    void begun.refresh()
    const stopTicking = repeatWhileSeen(1000, () => begun.tick())
    const unfollow = appState.subscribe((phase) => {
      if (phase === 'active') void begun.refresh()
    })
    return () => {
      begun.dispose()
      stopTicking()
      unfollow()
      setCalibration(null)
    }
  }, [lightId, peripheralLocator, generation, session, isSimulated, isReady, canEdit, hub, simulated])

  const state = useSyncExternalStore(
    calibration ? calibration.subscribe : withoutNews,
    () => calibration?.state ?? unreadStrip,
    () => unreadStrip,
  )
  return { calibration, state }
}

const withoutNews = () => () => {}
