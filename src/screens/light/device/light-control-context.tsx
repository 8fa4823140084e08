// One light's control for everything on its screen. Each part picks the value that it draws.

import { useFocusEffect } from '@react-navigation/native'
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { type StoreApi, useStore } from 'zustand'
import { deviceRuntimeStore } from '../../../device-hub'
import { useCorvaneStore } from '../../../state/account'
import { watchGarden } from '../../../state/active-workspace'
import { useDevicesStore } from '../../../state/devices'
import { useErrorFeedback } from '../../../state/error-feedback'
import { useGardenStore } from '../../../state/garden'
import { useToastStore } from '../../../state/toast'
import type { LightControlMode } from '../../light-controls'
import { useStillHere } from '../../still-here'
import { createLightControl, type LightControl } from '../control/light-control'
import type { LightDeskState } from '../control/light-desk'
import type { MusicState } from '../control/music-control'
import type { SegmentPaintingState } from '../control/segment-painting'

/**
 * The null default lets useLightControl tell that there is no provider above.
 */
const LightControlContext = createContext<LightControl | null>(null)

/**
 * Both lightId and firstTab count only at the first render.
 */
type LightControlProviderProps = { lightId: string; firstTab?: LightControlMode; children?: ReactNode }

export function LightControlProvider({ lightId, firstTab, children }: LightControlProviderProps) {
  const hub = useDevicesStore()
  const garden = useGardenStore()
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()
  const account = useCorvaneStore()
  const keepWatch = useStillHere()
  // The initializer runs once per mount, which keeps one control and its stores for the provider's
  // whole life. A changed lightId has no effect here: another light needs a new mount, for
  // instance through a `key`.
  const [control] = useState(() =>
    createLightControl({
      lightId,
      firstTab,
      hub,
      sessions: deviceRuntimeStore,
      garden,
      notify,
      reportError,
      keepWatch,
      watchGarden: () => watchGarden(account),
    }),
  )
  // What open returns goes to React as the effect's cleanup.
  useEffect(() => control.open(), [control])
  // Passed as it is, since useFocusEffect runs again whenever it gets another function; an inline
  // arrow would be a new one at each render.
  useFocusEffect(control.focus)
  return <LightControlContext value={control}>{children}</LightControlContext>
}

export function useLightControl(): LightControl {
  const control = useContext(LightControlContext)
  if (!control) throw new Error('useLightControl needs a LightControlProvider')
  return control
}

/**
 * A part is drawn again only when its picked value is no longer identical, so `pick` should return
 * something held in the state and not build a new object each time.
 */
const usePicked = <State, Picked>(store: StoreApi<State>, pick: (state: State) => Picked) =>
  useStore(store, pick)

export const useLight = <Picked,>(pick: (state: LightDeskState) => Picked): Picked =>
  usePicked(useLightControl().store, pick)

export const useMusic = <Picked,>(pick: (state: MusicState) => Picked): Picked =>
  usePicked(useLightControl().music.store, pick)

/**
 * Painting has a store of its own, so its changes don't by themselves redraw parts that use only
 * useLight.
 */
export const useSegments = <Picked,>(pick: (state: SegmentPaintingState) => Picked): Picked =>
  usePicked(useLightControl().segments.store, pick)
