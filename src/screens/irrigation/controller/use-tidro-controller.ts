/*
 * Gives a component the current view of one controller: it is read once for the first render and
 * then kept up to date by followController.
 */
import { useEffect, useState } from 'react'
import { deviceRuntimeStore } from '../../../device-hub'
import { useCorvaneStore } from '../../../state/account'
import { useDevicesStore } from '../../../state/devices'
import {
  type ControllerSources,
  type ControllerView,
  followController,
  viewController,
} from './controller-view'

/** For screens that stand beside the device's own: the program editor, its preview, a site. */
export function useTidroController(deviceId: string): ControllerView {
  const sources = useControllerSources()
  // Worked out before the first render, so that nothing empty is shown until the effect runs.
  const [view, setView] = useState(() =>
    viewController(
      sources,
      deviceId,
      sources.hub.getState().getTidroSession(deviceId)?.getSnapshot() ?? null,
    ),
  )
  // What followController returns is the effect's cleanup, run before another device is followed
  // and on unmount.
  useEffect(() => followController(sources, deviceId, setView), [sources, deviceId])
  return view
}

export function useControllerSources(): ControllerSources {
  const hub = useDevicesStore()
  const account = useCorvaneStore()
  // Built once and kept: a new object at each render would make the effect above start over each
  // time.
  const [sources] = useState(() => ({ hub, account, runtime: deviceRuntimeStore }))
  return sources
}
