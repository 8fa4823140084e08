/*
 * Collects the facts from the stores and works the progress out anew on each render. Whoever isn't
 * signed in has no account data to wait for, so the garden counts as known at once. The selectors
 * that build a new object need useShallow, or every look at the store would seem a change.
 */
import { useShallow } from 'zustand/react/shallow'
import { useCorvane } from '../../../state/account'
import { useControllerSchedules } from '../../../state/controller-schedules'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { useGarden } from '../../../state/garden'
import { type ReadingFacts, readingProgress } from './reading-progress'

export const useReadingProgress = (kind: ReadingFacts['kind'], strips: ReadingFacts['strips']) =>
  readingProgress({
    kind,
    strips,
    isGardenKnown: useCorvane(({ authStatus, dataReady }) => authStatus !== 'signed-in' || dataReady),
    yard: useGarden(({ activeYard }) => activeYard),
    hub: useDevices(useShallow(({ devices, loading, error }) => ({ devices, loading, error }))),
    controllers: useControllers(({ devices }) => devices),
    controllerSchedules: useControllerSchedules(
      useShallow(({ snapshots, unreadIds }) => ({ snapshots, unreadIds })),
    ),
  })
