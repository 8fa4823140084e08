// Edits one schedule: holds the draft and the pages over it, and saves or removes what came of it.

import { createStore, type StoreApi } from 'zustand'
import type { DeviceHub } from '../../../device-hub'
import type { RepeatRule, ScheduleAction, ScheduleDefinition } from '../../../domain'
import { type MessageKey, tx } from '../../../i18n'
import { askWhileMissing } from '../../../platform/ask-again'
import { trueNow } from '../../../platform/clock'
import type { ShowDialog } from '../../../platform/dialog'
import { type Readable, type WorkspaceAccount, watchGarden } from '../../../state/active-workspace'
import type { ControllerSchedulesState } from '../../../state/controller-schedules'
import type { ControllersState } from '../../../state/controllers'
import type { ReportError } from '../../../state/error-feedback'
import type { GardenState } from '../../../state/garden'
import { deviceScheduleSaveError, type SchedulesStore } from '../../../state/schedules'
import type { ToastState } from '../../../state/toast'
import { askToDelete } from '../../ask-to-delete'
import type { useBothChanged } from '../../both-changed-sheet'
import { createJointSave } from '../../joint-save'
import {
  everyDay,
  formatRepeatRule,
  type ScheduleDraft,
  scheduleDefinitionFromDraft,
  withZoneNames,
} from '../model'
import { actionLines } from '../schedule-card-copy'
import { actionOperations } from './action-operations'
import type { EditorRequest, EditorValues, EditorWorld, ScheduleEditorState } from './contract'
import { createScheduleDelivery } from './delivery'
import { describeScheduleDispute } from './dispute-texts'
import { describeEditor, type EditorView, findOpenedSchedule } from './editor-view'
import {
  asOpened,
  atTime,
  draftOf,
  firstDraft,
  fitted,
  openingValues,
  solarTimeOf,
  valuesOf,
} from './first-draft'
import { compatibleActionsForTarget, reconcileActionForTarget } from './fit-actions'
import { withinNameLimit } from './schedule-name'

/**
 * The stores that are read and followed, narrowed to what is used of them.
 */
export type ScheduleEditorSources = {
  account: Readable<WorkspaceAccount>
  garden: Readable<Pick<GardenState, 'activeYard' | 'canControl' | 'removeSchedule'>>
  hub: Readable<Pick<DeviceHub, 'devices' | 'lightGroups' | 'getLightCalendarCapabilities'>>
  controllers: Readable<Pick<ControllersState, 'devices'>>
  controllerSchedules: Readable<ControllerSchedulesState>
}

export type ScheduleEditorDependencies = ScheduleEditorSources & {
  request: EditorRequest
  schedules: Pick<SchedulesStore, 'save' | 'keep' | 'asKept' | 'remove' | 'readNewest'>
  notify: ToastState['notify']
  reportError: ReportError
  showDialog: ShowDialog
  /** Which change stays, where somebody else has changed the same. */
  askAboutBoth: ReturnType<typeof useBothChanged>['ask']
  leave: () => void
  now?: () => number
}

export type ScheduleEditor = StoreApi<ScheduleEditorState> & {
  /** Follows the garden. Gives the function that ends it. */
  start(): () => void
  /** Somebody comes to the screen, or leaves it: whatever was asked for before is told to nobody. */
  beginVisit(): void
}

/**
 * Asked again after each wait, because the answer can change while something is under way.
 */
type Check = () => boolean

/**
 * Gathers the stores as they are at this moment. The result doesn't follow them, so it has to be
 * read anew after a wait.
 */
export const readWorld = (sources: ScheduleEditorSources): EditorWorld => {
  const { activeYard: yard, canControl } = sources.garden.getState()
  const { devices, lightGroups } = sources.hub.getState()
  const { schedules, snapshots, errors, uncertainIds } = sources.controllerSchedules.getState()
  return {
    accountId: sources.account.getState().accountId,
    yard,
    canControl,
    devices,
    lightGroups,
    controllers: sources.controllers.getState().devices,
    controllerSchedules: schedules,
    snapshots,
    errors,
    uncertainIds,
  }
}

/**
 * Makes the store at once from the garden as it is, but follows nothing until `start`. The user's
 * edits go through `changeDraft`, and whatever saves or removes goes through `write`, which marks
 * the editor as busy. Both lead to `follow`, which brings in newer stored states while the draft
 * is untouched. The variables beside the store are shared by these functions and aren't seen by
 * the screen.
 */
export function createScheduleEditor(dependencies: ScheduleEditorDependencies): ScheduleEditor {
  const {
    request,
    schedules,
    notify,
    reportError,
    showDialog,
    askAboutBoth,
    leave,
    now = trueNow,
    ...sources
  } = dependencies
  // One for the editor's whole life, as `settle` asks it about a save that an earlier press has
  // sent.
  const delivery = createScheduleDelivery(schedules)
  /** Nothing was changed yet: the stored schedule, as it is now, may still take the draft's place. */
  let isUntouched = true
  /** Rises whenever somebody comes to this screen or leaves it. */
  let visits = 0

  /** The stored schedule, as it was read last. */
  let newest: ScheduleDefinition | null = null
  /** What only this phone has kept so far. Once it's on a device it isn't needed here any more. */
  let phoneOnlyId: string | null = null

  const world = () => readWorld(sources)
  // Reads `store`, which is declared further down, so it can't be called while the opening values
  // are being made.
  const view = (): EditorView => describeEditor(store.getState(), world())

  // Saves where somebody else may have changed the same schedule. It reaches the stored one
  // through `newest`, so `save` sets that right before the call.
  const saveJointly = createJointSave({
    formOf: (stored: ScheduleDefinition): ScheduleDraft => valuesOf(stored, request, world()).draft,
    keyOf: ({ id }) => id,
    findStored: () => newest,
    async readNewest() {
      // A new schedule has nothing stored, so there is nothing to read and `newest` stays null.
      newest = newest && (await schedules.readNewest(newest))
    },
    choose: (disputes) => askAboutBoth(disputes.map((dispute) => describeScheduleDispute(dispute, view()))),
    adopt(draft, base) {
      // Without a base the draft gives up its id, so it no longer names a schedule that isn't
      // stored.
      store.setState({ draft: base ? draft : { ...draft, id: undefined } })
      goOnFrom(base)
    },
    // Asked in the middle of a save, when the store is busy. The draft is therefore judged as if
    // nothing were running.
    canSave: (draft) => describeEditor({ ...store.getState(), draft, isBusy: false }, world()).canSave,
  })

  const store = createStore<ScheduleEditorState>()((set, get) => ({
    ...openingValues(request, world()),

    rename(text) {
      const name = withinNameLimit(text)
      // Once there is a draft, the name is kept there alone. The repeat rule and the solar time go
      // into both places.
      changeDraft((draft) => ({ ...draft, name }), get().draft ? {} : { name })
    },

    setRepeat(repeatRule) {
      changeDraft((draft) => ({ ...draft, repeatRule }), { repeatRule })
    },

    setSolarTime(solarTime) {
      changeDraft((draft) => atTime(draft, solarTime), { solarTime })
    },

    openTargets() {
      if (!view().isTargetLocked) set({ pages: ['target'] })
    },

    chooseTarget(option) {
      const { draft, pending, kind } = get()
      const { option: current, isTargetLocked } = view()
      if (isTargetLocked) return
      // Taken at the press and not in `apply`, so a garden that changes while the question is open
      // is noticed.
      const gardenIsSame = watchGarden(sources.account)
      const repeat = draft?.repeatRule ?? pending.repeatRule
      const { template, ref } = option.seed
      // These targets take daily and weekly rules and no others. With any other rule the choice
      // falls back to every day, after asking.
      const takesWeeksOnly =
        template === 'controller-power' || (kind === 'solar' && template === 'light' && ref.kind === 'device')
      const losesRepeat = takesWeeksOnly && repeat.kind !== 'daily' && repeat.kind !== 'weekly'
      // With no draft, or with the same target chosen again, there are no actions to lose. Null
      // from the comparison means that they can't come along.
      const losesActions =
        draft !== null &&
        current !== null &&
        current.key !== option.key &&
        compatibleActionsForTarget(draft, current, option) === null

      // Hands over the key and not the option, so the option is looked up afresh when the answer
      // comes.
      const apply = () => applyTarget(option.key, losesRepeat ? everyDay() : repeat, gardenIsSame)
      if (!losesRepeat && !losesActions) return apply()
      const warnings = [
        losesRepeat && tx('schedule.repeatCompatibilityBody'),
        losesActions && tx('schedule.targetResetBody'),
      ]
      // If both are lost, the title and the button speak of the repeat rule, and the message has a
      // line for each.
      showDialog({
        title: tx(losesRepeat ? 'schedule.repeatCompatibilityTitle' : 'schedule.targetResetTitle'),
        message: warnings.filter(Boolean).join('\n'),
        buttons: [
          { text: tx('common.cancel'), style: 'cancel' },
          {
            text: tx(losesRepeat ? 'schedule.repeatUseDaily' : 'schedule.targetResetConfirm'),
            onPress: apply,
          },
        ],
      })
    },

    ...actionOperations({
      ...{ get, set, view, changeActions, endEditing, notify, showDialog, now },
      timeZone: () => world().yard.timezone,
    }),

    readCalendar() {
      const { calendarKey: key, lightId } = view()
      // A new object even for the same strip: `askForCalendar` recognises by it whether its answer
      // is still wanted.
      set({ calendar: key ? { key, capabilities: null, hasFailed: false } : null })
      if (key && lightId) void askForCalendar()
    },

    async refreshController() {
      const { controller } = view()
      // Runs without marking the editor as busy, so the draft can be edited while the controller
      // is read.
      if (controller) await attempt(() => sources.controllerSchedules.getState().refresh(controller.id))
    },

    async retryController() {
      const { controller } = view()
      if (!controller) return
      // After the retry the last save may have arrived, so it is settled in the same go.
      await write(async (isStillHere, isSameGarden) => {
        await sources.controllerSchedules.getState().retry(controller.id)
        await settle(isStillHere, isSameGarden)
      })
    },

    async save() {
      const { draft, base: edited } = get()
      const { canSave, option } = view()
      if (!canSave || !draft || !option) return

      const actions = draft.actions.map((action) => reconcileActionForTarget(action, option))
      // The target may offer less than when the draft was made. The fitted actions then go into
      // the draft and nothing is sent, so the user sees them before pressing save again.
      if (JSON.stringify(actions) !== JSON.stringify(draft.actions)) {
        changeActions(() => actions)
        notify(tx('schedule.capabilitiesChanged'), { variant: 'warning' })
        return
      }

      // A base without a binding isn't on a device yet. Its id is remembered so that `finishSave`
      // can remove that entry after the schedule has reached one.
      if (edited && !edited.deliveryBinding) phoneOnlyId = edited.id
      await write(async (isStillHere, isSameGarden) => {
        if (await settle(isStillHere, isSameGarden)) return
        // Read again instead of using `edited`, because `settle` may have put a newer base in its
        // place.
        newest = get().base
        const saved = await saveJointly(newest, asKept(draft), delivery.send)
        if (saved) await finishSave(saved, isStillHere, isSameGarden)
      })
    },

    askToRemove() {
      const { base } = get()
      if (!base) return
      askToDelete(base, tx('schedule.deleteScheduleConfirm'), {
        title: tx('schedule.deleteSchedule'),
        // Without the right to control, the work isn't even started.
        run: (work) => world().canControl && write(work),
        remove: schedules.remove,
        factsOf: (changed) => [
          formatRepeatRule(changed.repeatRule),
          ...actionLines(changed, world().controllers),
        ],
        onDeleted: () => finish('schedule.deleted'),
        showDialog,
      })
    },
  }))

  /** While there is no draft, `pending` keeps the choice for it. */
  function changeDraft(
    change: (draft: ScheduleDraft) => ScheduleDraft,
    pending: Partial<EditorValues['pending']> = {},
  ) {
    const { draft, isBusy } = store.getState()
    // A change during a save is dropped, since what is being sent was taken from the draft before.
    if (isBusy) return
    isUntouched = false
    store.setState({
      draft: draft && change(draft),
      pending: { ...store.getState().pending, ...pending },
    })
  }

  function changeActions(change: (actions: ScheduleAction[]) => ScheduleAction[]) {
    changeDraft((draft) => ({ ...draft, actions: change(draft.actions) }))
  }

  async function askForCalendar() {
    const { calendar } = store.getState()
    const { lightId } = view()
    if (!calendar || !lightId) return
    // A failure becomes an answer too and isn't reported. `hasFailed` makes `start` ask again
    // later.
    const answer = await sources.hub
      .getState()
      .getLightCalendarCapabilities(lightId)
      .then(
        (capabilities) => ({ capabilities, hasFailed: false }),
        () => ({ hasFailed: true }),
      )
    // Compares the object itself: if the calendar was read anew meanwhile, this answer is too old
    // and is dropped.
    if (store.getState().calendar === calendar) store.setState({ calendar: { ...calendar, ...answer } })
  }

  function applyTarget(key: string, repeatRule: RepeatRule, gardenIsSame: () => boolean) {
    const { draft, kind, pending } = store.getState()
    const { options, option: current, isTargetLocked } = view()
    const option = options.find((candidate) => candidate.key === key)
    // Checked again because time may have passed in the dialog: the garden can have changed, or
    // the target can be gone or disabled.
    if (!gardenIsSame() || isTargetLocked || !option || option.disabledReason) {
      notify(tx('schedule.targetMissing'), { variant: 'warning' })
      return
    }
    // The same target keeps its actions, and just the repeat rule is replaced.
    if (draft && current?.key === key) {
      changeDraft(() => ({ ...draft, repeatRule }), { repeatRule })
      return endEditing()
    }

    const created = firstDraft(option, kind)
    // Null if the actions don't fit the new target or there were none. The first draft's own
    // actions are used then.
    const kept = draft && current && compatibleActionsForTarget(draft, current, option)
    const next = {
      ...created,
      name: draft?.name || pending.name,
      repeatRule,
      actions: kept ?? created.actions,
    }
    isUntouched = false
    // A solar schedule takes its time along from the old draft or from `pending`, and the result
    // is fitted to the new target last.
    store.setState({
      draft: fitted(kind === 'solar' ? atTime(next, solarTimeOf(draft, pending)) : next, option),
      pending: { ...pending, repeatRule },
    })
    endEditing()
  }

  // Clears everything that lies over the draft first, as `follow` takes nothing over while an
  // action is being edited or a page is open.
  function endEditing() {
    store.setState({ editing: null, lightState: null, isTimeOpen: false, pages: [] })
    follow()
  }

  async function attempt(work: (isSameGarden: () => boolean) => Promise<unknown>) {
    const isSameGarden = watchGarden(sources.account)
    const visit = visits
    // A rejection ends here, so `write` goes on and clears `isBusy` after a failed save too. If
    // the garden has changed meanwhile, the failure is told to nobody.
    await work(isSameGarden).catch((failure) => {
      if (!isSameGarden()) return
      const { draft } = store.getState()
      reportError(failure, {
        // Elsewhere nobody would know what has failed.
        title: visit === visits ? undefined : draft?.name,
        message: deviceScheduleSaveError(failure),
        about: draft?.name,
        aboutDevice: draft ? withZoneNames(draft.targetName) : undefined,
      })
    })
  }

  /** One at a time. A success is told only to somebody who is still here, a failure to everybody in the garden. */
  async function write(work: (isStillHere: Check, isSameGarden: Check) => Promise<unknown>) {
    // A second press while something is running is ignored and not queued.
    if (store.getState().isBusy) return
    store.setState({ isBusy: true })
    const visit = visits
    await attempt((isSameGarden) => work(() => visit === visits && isSameGarden(), isSameGarden))
    store.setState({ isBusy: false })
    // What the garden reported during the work was not taken over, so it is looked at once more.
    follow()
  }

  /** Finds out what became of the last save, where nobody answered it. Gives whether the draft is stored with that. */
  async function settle(isStillHere: Check, isSameGarden: Check): Promise<boolean> {
    const { draft } = store.getState()
    const arrived = draft && (await delivery.settle(asKept(draft)))
    // Nothing was left open, so the caller goes on with its own save.
    if (!arrived) return false
    if (arrived.isUpToDate) await finishSave(arrived.stored, isStillHere, isSameGarden)
    else goOnFrom(arrived.stored)
    // False here means that an earlier state has arrived: it is the new base, and the draft still
    // has to be sent.
    return arrived.isUpToDate
  }

  // Gives the draft the name, repeat rule and actions that the schedules store would keep, so that
  // it is compared and sent in that form. Its other fields stay.
  function asKept(draft: ScheduleDraft): ScheduleDraft {
    const { name, repeatRule, actions } = schedules.asKept(scheduleDefinitionFromDraft(draft))
    return { ...draft, name, repeatRule, actions }
  }

  async function finishSave(saved: ScheduleDefinition, isStillHere: Check, isSameGarden: Check) {
    // Read before `takeOver`, which replaces the draft that the view describes.
    const { controller, lightId } = view()
    // On its device it's safe. Should the phone fail to keep it as well, the next press goes on from here.
    if (saved.deliveryBinding) takeOver(saved)
    if (isSameGarden()) await schedules.keep(saved)
    // Comes after `keep`, so if that fails the earlier entry is still there. The id is cleared
    // after the removal, so a failed removal is tried again with the next save.
    if (phoneOnlyId !== null && (controller || lightId) && isSameGarden()) {
      await sources.garden.getState().removeSchedule(phoneOnlyId)
      phoneOnlyId = null
    }
    // Whoever comes back to this screen edits what is stored now.
    if (!isStillHere()) return takeOver(saved)
    // A controller or the cloud route comes first, then a strip that stores its own schedules, and
    // the plain message is left for the rest.
    if (controller || saved.deliveryBinding?.route === 'cloud') return finish('schedule.savedToCloud')
    finish(lightId ? 'schedule.savedToDevice' : 'schedule.saved')
  }

  function finish(message: MessageKey) {
    const { draft, pending } = store.getState()
    // Makes the present draft the beginning before leaving, so that nothing counts as unsaved work
    // on the way out.
    store.setState({ opened: { draft, pending } })
    notify(tx(message))
    leave()
  }

  /** The draft stays: what differs from `base` in it is unsaved work from here on. */
  function goOnFrom(base: ScheduleDefinition | null) {
    const { pending } = store.getState()
    // With no base there is no stored draft to compare with, so the whole draft counts as unsaved.
    const stored = base && valuesOf(base, request, world()).draft
    store.setState({ base, opened: { draft: stored, pending } })
  }

  // Unlike `goOnFrom`, this replaces the draft with the stored schedule.
  const takeOver = (stored: ScheduleDefinition) =>
    store.setState({ base: stored, ...asOpened({ draft: draftOf(stored) }, store.getState().pending) })

  /** Takes over the stored schedule, and its newer states, as long as nobody works on the draft. */
  function follow() {
    const { base, isBusy, editing, pages } = store.getState()
    // A single edit clears `isUntouched`, and from then on stored changes no longer replace the
    // draft here. They are dealt with when it is saved.
    if (isUntouched && !isBusy && !editing && pages.length === 0) {
      const opened = findOpenedSchedule(request, world())
      // Compared as text, so a report that leaves the schedule as it was doesn't replace the
      // draft.
      if (opened && JSON.stringify(opened) !== JSON.stringify(base)) {
        store.setState(asOpened(valuesOf(opened, request, world()), store.getState().pending))
      }
    }
    const { calendarKey } = view()
    // Reads the calendar when the target has become another strip, and clears it when there is
    // none. `readCalendar` stores the key at once, so the next call finds them equal.
    if (calendarKey !== (store.getState().calendar?.key ?? null)) store.getState().readCalendar()
  }

  function start() {
    const { account, garden, hub, controllers, controllerSchedules } = sources
    const ends = [
      store.subscribe(({ draft }, before) => {
        // Limited to the draft, so that a change of the pages, the calendar or `isBusy` doesn't
        // set this off.
        if (draft !== before.draft) follow()
      }),
      // The hub reports every change of every light.
      hub.subscribe(({ devices }, before) => {
        if (devices === before.devices) return
        follow()
        // A strip that wasn't known yet had no calendar to read.
        const { lightId } = view()
        const knows = (known: typeof devices) => known.some(({ id }) => id === lightId)
        // Asks again at the moment the strip appears: it is in the new list and wasn't in the one
        // before. Later reports about it don't repeat this.
        if (store.getState().calendar?.hasFailed && knows(devices) && !knows(before.devices)) {
          store.getState().readCalendar()
        }
      }),
      ...[account, garden, controllers, controllerSchedules].map((source) => source.subscribe(follow)),
      askWhileMissing(store, ({ calendar }) => calendar?.hasFailed === true, askForCalendar),
    ]
    // Catches up with what has changed between making the editor and following the garden.
    follow()
    return () => {
      // Raised on ending too, so a save that is still running finds nobody here and neither tells
      // of its success nor leaves the screen a second time.
      visits += 1
      for (const end of ends) end()
    }
  }

  return Object.assign(store, {
    start,
    beginVisit() {
      // Work begun in an earlier visit compares its own number with this one and then counts as
      // left behind.
      visits += 1
    },
  })
}
