/*
 * Binds a calibration to the life of its port and hands its state to React. For each port an
 * effect begins one, reads the strip, keeps its countdown ticking and reads again when the app
 * becomes active. The cleanup disposes of it before the next one begins.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { appState } from '../../../platform/app-state'
import { SHOW_SIMULATED_STRIP } from '../../../platform/build-flags'
import { repeatWhileSeen } from '../../../platform/repeat'
import { LightLengthCalibration, unreadStrip } from './light-length-calibration'
import { usePortOfAnyStrip } from './simulated-port'
import { type StripLinkView, useConnectedPort } from './strip-link'

/**
 * Chosen once, when the module loads, so each render calls the same hooks in the same order.
 */
const usePort = SHOW_SIMULATED_STRIP ? usePortOfAnyStrip : useConnectedPort

/** One calibration for one connection. Null until it has begun. */
export function useLengthCalibration(view: StripLinkView) {
  const port = usePort(view)
  const [calibration, setCalibration] = useState<LightLengthCalibration | null>(null)

  useEffect(() => {
    if (!port) return
    const begun = new LightLengthCalibration(port)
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
  }, [port])

  const state = useSyncExternalStore(
    calibration ? calibration.subscribe : withoutNews,
    () => calibration?.state ?? unreadStrip,
    () => unreadStrip,
  )
  return { calibration, state }
}

/**
 * Defined outside the hook to stay the same function: a new one on each render would make React
 * subscribe again each time.
 */
const withoutNews = () => () => {}
