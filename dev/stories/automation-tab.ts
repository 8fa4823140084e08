// The automation tab of one phone with the editor over it, as far as they can be without being drawn.

import type { ScheduleDefinition } from '../../src/domain'
import type { Dialog } from '../../src/platform/dialog'
import { readingProgress } from '../../src/screens/schedules/automation/reading-progress'
import { createScheduleReads } from '../../src/screens/schedules/automation/schedule-reads'
import { createScheduleSwitches } from '../../src/screens/schedules/automation/schedule-switches'
import { allSchedules } from '../../src/screens/schedules/automation/shown-automations'
import type { EditorRequest } from '../../src/screens/schedules/editor/contract'
import { createScheduleEditor, readWorld } from '../../src/screens/schedules/editor/create-schedule-editor'
import { describeEditor } from '../../src/screens/schedules/editor/editor-view'
import { scheduleUpdateEntries } from '../../src/screens/schedules/updates/update-entries'
import type { App } from './phone'

/**
 * Runs the automation tab from the app's own stores, without a screen. Coming to the tab begins a
 * visit with an abort signal of its own, and leaving aborts it. While the tab is in front, a
 * change in the set of devices or in the cloud's silence begins a new visit. Opening the editor
 * leaves the tab first, and closing it comes back. Notices and failures from the switches and the
 * editor land in one list, in the order they were told.
 */
export type AutomationTab = ReturnType<typeof openAutomationTab>

export function openAutomationTab(app: App) {
  const { account, garden, hub, controllers, controllerSchedules, gardenSchedules } = app
  /** What the user is told, the latest last. */
  const told: string[] = []
  const notify = (text: string) => void told.push(text)
  // An explicit message wins; without one the failure itself is turned into text.
  const reportError = (failure: unknown, { message = String(failure) } = {}) => void told.push(message)

  const reads = createScheduleReads({
    ...{ account, garden, hub, controllerSchedules, schedules: gardenSchedules },
  })
  const switches = createScheduleSwitches({
    ...{ account, garden, schedules: gardenSchedules, watchAgain: reads.watchAgain, notify, reportError },
  })
  let visit = new AbortController()
  let isInFront = false

  function leave() {
    isInFront = false
    visit.abort()
  }
  function come() {
    // Ends the visit before, so coming twice in a row doesn't leave an older signal unaborted.
    leave()
    isInFront = true
    visit = new AbortController()
    // Handing over come as renew lets the reads ask for a whole new visit, with a fresh signal.
    reads.beginVisit({ signal: visit.signal, renew: come })
  }
  // A text to compare by. The ids are sorted, so the same devices in another order count as no
  // change, and neither does a change inside a device.
  const visitedThing = () => {
    const { devices, isCloudSilent } = hub.getState()
    return JSON.stringify([devices.map(({ id }) => id).sort(), isCloudSilent])
  }
  let thing = visitedThing()
  hub.subscribe(() => {
    if (thing === visitedThing()) return
    // Noted before come, so that a change of the hub during it is compared with the new text. It's
    // noted behind the editor too, where no visit begins.
    thing = visitedThing()
    if (isInFront) come()
  })

  const schedules = () =>
    allSchedules(controllerSchedules.getState().schedules, garden.getState().activeYard.schedules)

  return {
    told,
    switches,
    /** As its switch shows it. */
    isOn: ({ id, enabled }: ScheduleDefinition) => switches.getState().wanted.get(id) ?? enabled,
    come,
    leave,
    schedules,

    /** The devices that haven't taken over what is listed, as the line above the list counts them. */
    updates: (kind: ScheduleDefinition['kind']) =>
      scheduleUpdateEntries({
        kind,
        canEdit: true,
        observationExpired: reads.watch.getState().expired === visit.signal,
        schedules: schedules(),
        busyKeys: new Set(),
        controllers: controllers.getState().devices,
        controllerSchedules: controllerSchedules.getState(),
        devices: hub.getState().devices,
        cloudPresence: hub.getState().cloudPresence,
        lightTables: gardenSchedules.getState().tables,
        lightReadErrors: gardenSchedules.getState().readErrors,
      }),

    progress: (kind: ScheduleDefinition['kind']) =>
      readingProgress({
        kind,
        isGardenKnown: account.getState().dataReady,
        yard: garden.getState().activeYard,
        hub: hub.getState(),
        controllers: controllers.getState().devices,
        controllerSchedules: controllerSchedules.getState(),
        strips: gardenSchedules.getState(),
      }).progress,

    /** Covers the tab until it is left. */
    openEditor(request: EditorRequest) {
      leave()
      const sources = { account, garden, hub, controllers, controllerSchedules }
      const dialogs: Dialog[] = []
      let isOpen = true
      const store = createScheduleEditor({
        ...sources,
        schedules: gardenSchedules,
        request,
        notify,
        reportError,
        showDialog: (dialog) => void dialogs.push(dialog),
        // Settles each dispute for this phone's side without asking.
        askAboutBoth: async (matters) => matters.map(() => 'mine'),
        leave: () => {
          isOpen = false
        },
      })
      const end = store.start()
      store.beginVisit()
      const endObservation = controllerSchedules.getState().observe()
      // The spread state is the one of this moment; get and view read the latest.
      return {
        ...store.getState(),
        dialogs,
        // Also false once the editor has left by itself. Even then close has to be called, which
        // ends the observation and comes back to the tab.
        isOpen: () => isOpen,
        get: store.getState,
        view: () => describeEditor(store.getState(), readWorld(sources)),
        setHour(index: number, hour: number) {
          store.getState().openTime(index)
          // Read only after openTime, which sets what is being edited. Hour 7 becomes 7:00.
          const action = store.getState().editing?.action
          if (action) store.getState().editAction({ ...action, time: { kind: 'clock', hour, minute: 0 } })
          store.getState().commitAction()
        },
        /** Back to the tab. */
        close() {
          isOpen = false
          endObservation()
          end()
          come()
        },
      }
    },
  }
}
