/*
 * Runs the schedule editor screen: it creates one editor store, combines its state with live
 * account, garden, device and controller data into a view, and ties both to navigation. Focus
 * decides when a visit begins and when a controller is observed. Open pages and unsaved work
 * decide what going back does.
 */
import { useIsFocused, usePreventRemove } from '@react-navigation/native'
import { useEffect, useState } from 'react'
import { Keyboard } from 'react-native'
import { useStore } from 'zustand'
import { useCorvane, useCorvaneStore } from '../../../state/account'
import { useControllerSchedules, useControllerSchedulesStore } from '../../../state/controller-schedules'
import { useControllers, useControllersStore } from '../../../state/controllers'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useErrorFeedback } from '../../../state/error-feedback'
import { useGarden, useGardenStore, useMayControl } from '../../../state/garden'
import { useSchedulesStore } from '../../../state/schedules'
import { useToast } from '../../../state/toast'
import { showDialog } from '../../../ui'
import { useBothChanged } from '../../both-changed-sheet'
import type { ScreenProps } from '../../navigation'
import { useUnsavedWork } from '../../unsaved-work'
import type { EditorWorld } from './contract'
import { createScheduleEditor } from './create-schedule-editor'
import { describeEditor } from './editor-view'
import { hasUnsavedWork } from './first-draft'

export function useScheduleEditor({ navigation, route }: ScreenProps<'ScheduleEditor'>) {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const controllers = useControllersStore()
  const controllerSchedules = useControllerSchedulesStore()
  const schedules = useSchedulesStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const bothChanged = useBothChanged()
  // The initializer runs once, so the store outlives every render of this screen. It also keeps
  // the route parameters and callbacks of the first render; later ones don't reach it.
  const [store] = useState(() =>
    createScheduleEditor({
      account,
      garden,
      hub,
      controllers,
      controllerSchedules,
      schedules,
      request: route.params ?? {},
      notify,
      reportError,
      showDialog,
      askAboutBoth: bothChanged.ask,
      leave: () => navigation.goBack(),
    }),
  )
  const editor = useStore(store)
  // Described anew on each render, so a change in the editor or in the surrounding data shows up
  // at once.
  const view = describeEditor(editor, useEditorWorld())

  // React takes what start returns as the cleanup for when the screen unmounts.
  useEffect(() => store.start(), [store])

  const isFocused = useIsFocused()
  const controllerId = view.controller?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: coming and going both count
  useEffect(() => store.beginVisit(), [store, isFocused])
  // What observe returns serves as the cleanup, so it runs on losing focus, on unmounting and
  // before another controller is observed.
  useEffect(
    () => (isFocused ? controllerSchedules.getState().observe(controllerId) : undefined),
    [isFocused, controllerSchedules, controllerId],
  )

  const hasPage = editor.pages.length > 0
  // One flag for pages and the time sheet: the keyboard is dismissed when the first of them opens,
  // not when one follows another.
  const isEditing = hasPage || editor.isTimeOpen
  useEffect(() => {
    if (isEditing) Keyboard.dismiss()
  }, [isEditing])

  // Whatever leads back closes the open page first.
  usePreventRemove(hasPage, editor.closePage)
  // Off while a page is open, because the guard above already handles going back then. The second
  // function reads the store when it is called, so it sees changes made since this render.
  useUnsavedWork(
    hasUnsavedWork(editor) && !hasPage && !editor.isBusy,
    () => !hasUnsavedWork(store.getState()),
  )
  // The swipe back is turned off with an open page, so that it can't start leaving the screen.
  useEffect(() => navigation.setOptions({ gestureEnabled: !hasPage }), [navigation, hasPage])

  return { editor, view, bothChanged }
}

/**
 * Builds a new object on every render, so it is no use as an effect dependency.
 */
const useEditorWorld = (): EditorWorld => ({
  accountId: useCorvane((account) => account.accountId),
  yard: useGarden((garden) => garden.activeYard),
  canControl: useMayControl(),
  devices: useDevices((hub) => hub.devices),
  lightGroups: useDevices((hub) => hub.lightGroups),
  controllers: useControllers((state) => state.devices),
  controllerSchedules: useControllerSchedules((state) => state.schedules),
  snapshots: useControllerSchedules((state) => state.snapshots),
  errors: useControllerSchedules((state) => state.errors),
  uncertainIds: useControllerSchedules((state) => state.uncertainIds),
})
