/*
 * Ties the device, controller and schedule stores to the list of entries and to the runs that act
 * on it. Each render works out the entries anew from subscribed values and the busy keys, so a
 * finished action shows as soon as the stores change. The run store lives as long as the
 * component, while its visits follow the screen's focus and subject.
 */
import { useFocusEffect } from '@react-navigation/native'
import { useCallback, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useControllerSchedules, useControllerSchedulesStore } from '../../../state/controller-schedules'
import { useControllers, useControllersStore } from '../../../state/controllers'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useErrorFeedback } from '../../../state/error-feedback'
import { scheduleUpdateEntries, type UpdateFacts } from './update-entries'
import { createUpdateRuns, type UpdateDependencies } from './update-runs'

type Inputs = Pick<
  UpdateFacts,
  'kind' | 'target' | 'canEdit' | 'observationExpired' | 'schedules' | 'lightTables' | 'lightReadErrors'
> & {
  /** Renews the phone's copies of one strip's schedules; first sends them to it anew, if it shall synchronize. */
  readLight: (lightId: string, synchronize: boolean) => Promise<void>
} & Pick<UpdateDependencies, 'watchAgain'>

/**
 * Taken from what the hook returns, so the components' props follow any change to it.
 */
export type AutomationUpdates = ReturnType<typeof useAutomationScheduleUpdates>

/** How far the devices have taken over the schedules that are listed, and what can be done about it. */
export function useAutomationScheduleUpdates({ readLight, watchAgain, ...facts }: Inputs) {
  const controllerSchedules = useControllerSchedulesStore()
  const controllers = useControllersStore()
  const hub = useDevicesStore()
  const reportError = useErrorFeedback()
  // Created once, with the functions of the first render. Later ones aren't picked up, so
  // readLight and watchAgain have to stay usable for as long as the component lives.
  const [store] = useState(() =>
    createUpdateRuns({
      reportError,
      watchAgain,
      // For a controller the action's name is also the name of the store's method. The state is
      // fetched at the time of the call, not at creation.
      perform: ({ kind, deviceId }, action) =>
        kind === 'light'
          ? readLight(deviceId, action === 'sync')
          : controllerSchedules.getState()[action](deviceId),
      readReach: ({ kind }) =>
        kind === 'light' ? hub.getState().refreshDevices() : controllers.getState().refresh(),
    }),
  )
  // retryFailed and refreshAll are taken out because they get wrappers below; open, close and
  // toggle remain in values and are passed on as they are.
  const { run, retryFailed, refreshAll, ...values } = useStore(store)

  const { canEdit, kind, target } = facts
  // A string compares by content, so a target object that is new on each render but equal doesn't
  // restart the visit. A real change ends it and begins another, which closes the sheet and clears
  // result and busy keys.
  const subject = JSON.stringify([canEdit, kind, target])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another subject is another visit
  useFocusEffect(useCallback(() => store.beginVisit(), [store, subject]))

  // The hooks inside this object run on every render in the same order, as hooks require. Presence
  // is compared shallowly, so a new object with equal contents causes no render.
  const entries = scheduleUpdateEntries({
    ...facts,
    busyKeys: values.busyKeys,
    controllers: useControllers(({ devices }) => devices),
    controllerSchedules: {
      snapshots: useControllerSchedules(({ snapshots }) => snapshots),
      unreadIds: useControllerSchedules(({ unreadIds }) => unreadIds),
      loadingIds: useControllerSchedules(({ loadingIds }) => loadingIds),
      uncertainIds: useControllerSchedules(({ uncertainIds }) => uncertainIds),
      undoneIds: useControllerSchedules(({ undoneIds }) => undoneIds),
    },
    devices: useDevices((hub) => hub.devices),
    cloudPresence: useDevices(useShallow((hub) => hub.cloudPresence)),
  })
  // The rest needs attention: of four entries with one pending, three do.
  const pendingCount = entries.filter(({ state }) => state.pending).length

  return {
    ...values,
    entries,
    pendingCount,
    attentionCount: entries.length - pendingCount,
    retryableCount: entries.filter(({ batchRetryable }) => batchRetryable).length,
    run,
    // Bound to the entries of this render. If they are outdated by the time of the press, run
    // still refuses those whose keys are busy in the store.
    retryFailed: () => retryFailed(entries),
    refreshAll: () => refreshAll(entries),
    /** The device that hasn't confirmed the schedule yet. */
    forSchedule: (scheduleId: string) =>
      entries.find(({ schedules }) => schedules.some(({ id }) => id === scheduleId)),
  }
}
