/*
 * Gives a screen the live view of one controller: the first render reads it straight from the
 * stores, then an effect follows them until the screen goes.
 */
import { useEffect, useState } from 'react'
import { deviceRuntimeStore } from '../../../device-hub'
import { useCorvaneStore } from '../../../state/account'
import { useDevicesStore } from '../../../state/devices'
import { followTidro, type TidroSources, type TidroView, viewTidro } from './tidro-view'

/** For screens that stand beside the device's own: the program editor, its preview, a site. */
export function useTidroController(deviceId: string): TidroView {
  const sources = useTidroSources()
  const [view, setView] = useState(() =>
    viewTidro(sources, deviceId, sources.hub.getState().getTidroSession(deviceId)?.getSnapshot() ?? null),
  )
  useEffect(() => followTidro(sources, deviceId, setView), [sources, deviceId])
  return view
}

export function useTidroSources(): TidroSources {
  const hub = useDevicesStore()
  const account = useCorvaneStore()
  // Kept in state so that the object stays the same between renders. The effect above depends on
  // it, and a new object would make it subscribe again after every render.
  const [sources] = useState(() => ({ hub, account, runtime: deviceRuntimeStore }))
  return sources
}
