// What the user does with single actions: on their rows, and on copies of them in the sheet and the pages above.

import type { StoreApi } from 'zustand'
import type { ScheduleAction } from '../../../domain'
import { tx } from '../../../i18n'
import type { ShowDialog } from '../../../platform/dialog'
import type { ToastState } from '../../../state/toast'
import { askToDiscard } from '../../ask-to-discard'
import { hasDuplicateActionTimes } from '../model'
import type { EditedLightState, EditorOperations, ScheduleEditorState } from './contract'
import type { EditorView } from './editor-view'
import {
  actionForEditing,
  lightStateToEdit,
  newAction,
  reconcileActionForTarget,
  withPower,
} from './fit-actions'

/**
 * The store spreads these in beside its other operations. Picking them from the contract lets the
 * type checker notice when a signature changes there.
 */
type ActionOperations = Pick<
  EditorOperations,
  | 'switchPower'
  | 'addAction'
  | 'removeAction'
  | 'openTime'
  | 'closeTime'
  | 'openAction'
  | 'editAction'
  | 'toggleOutput'
  | 'commitAction'
  | 'openLight'
  | 'openLightOfAction'
  | 'editLight'
  | 'commitLight'
  | 'closePage'
>

type Editor = {
  get: StoreApi<ScheduleEditorState>['getState']
  set: (values: Partial<ScheduleEditorState>) => void
  view: () => EditorView
  /**
   * Works on the draft's list and does nothing while there is no draft or something is being
   * saved, whereas `set` writes to the store unconditionally.
   */
  changeActions: (change: (actions: ScheduleAction[]) => ScheduleAction[]) => void
  /** Closes the sheet and every page. */
  endEditing: () => void
  notify: ToastState['notify']
  showDialog: ShowDialog
  now: () => number
  /** The garden's. */
  timeZone: () => string
}

export function actionOperations(editor: Editor): ActionOperations {
  const { get, set, view, changeActions, endEditing, notify, showDialog, now, timeZone } = editor
  /** What each page began with. */
  const opened: { action?: ScheduleAction; effect?: EditedLightState } = {}

  // Puts a copy of the action at `index` into `editing`, leaving the draft alone until "Done".
  // Gives false without a draft or such an action, so that the callers open nothing. What
  // `prepare` changes is already part of the remembered beginning and doesn't count as the user's
  // change.
  function edit(index: number, prepare = (action: ScheduleAction) => action): boolean {
    const { draft, kind } = get()
    const action = draft?.actions[index]
    if (!action) return false
    const copy = actionForEditing(prepare(action), kind, new Date(now()), timeZone())
    opened.action = copy
    set({ editing: { index, action: copy } })
    return true
  }

  // Remembers the light state in the same step that shows it, as `hasChangedPage` compares with it
  // later.
  function openEffect(values: Partial<ScheduleEditorState> & { lightState: EditedLightState }) {
    opened.effect = values.lightState
    set(values)
  }

  // Looks at the top page alone, so an effect page is measured by its light state even when an
  // action page lies under it. The target page has nothing to lose.
  function hasChangedPage(): boolean {
    const { pages, editing, lightState } = get()
    const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
    switch (pages.at(-1)) {
      case 'effect':
        return !isSame(lightState, opened.effect)
      case 'action':
        return !isSame(editing?.action, opened.action)
      default:
        return false
    }
  }

  // Takes off the top page. From action and effect it goes back to action, with `editing` kept;
  // when no page is left, `endEditing` drops the copy too.
  function leavePage() {
    const pages = get().pages.slice(0, -1)
    if (pages.length === 0) endEditing()
    else set({ pages, lightState: null })
  }

  return {
    switchPower(index, kind) {
      const { option } = view()
      changeActions((actions) =>
        actions.map((action, place) => (place === index ? withPower(action, kind, option) : action)),
      )
    },

    addAction() {
      const { draft } = get()
      const { option, hasMostActions } = view()
      if (!draft || !option?.allowsMultipleActions || hasMostActions) return
      const action = newAction(draft, option, now())
      if (action) changeActions((actions) => [...actions, action])
    },

    removeAction(index) {
      // The length is checked on the list being changed, so the last action stays whoever calls
      // this.
      changeActions((actions) =>
        actions.length > 1 ? actions.filter((_, place) => place !== index) : actions,
      )
    },

    openTime(index) {
      if (edit(index)) set({ isTimeOpen: true })
    },

    // The time sheet isn't one of the pages, so closing it drops the copy without asking.
    closeTime: () => endEditing(),

    openAction(index) {
      const { option } = view()
      // Fitted to the target before it is copied, so the page begins with values that have been
      // matched to what the target offers.
      if (edit(index, (action) => (option ? reconcileActionForTarget(action, option) : action))) {
        set({ pages: ['action'] })
      }
    },

    editAction(action) {
      const { editing } = get()
      if (editing) set({ editing: { ...editing, action } })
    },

    toggleOutput(outputId) {
      const { editing } = get()
      const { controller } = view()
      if (!editing || !controller) return
      // An action without `outputIds` stands for all of the controller's outputs. With outputs a,
      // b and c and no list, a press on b leaves a and c.
      const chosen = editing.action.outputIds ?? controller.outputIds
      // Sorted when one is added, so that b put back into a and c gives a, b, c again and not a
      // changed order.
      const outputIds = chosen.includes(outputId)
        ? chosen.filter((id) => id !== outputId)
        : [...chosen, outputId].sort()
      // A press on the last chosen output does nothing, because an action has to switch at least
      // one.
      if (outputIds.length > 0) get().editAction({ ...editing.action, outputIds })
    },

    commitAction() {
      const { draft, editing } = get()
      if (draft && editing) {
        const actions = draft.actions.with(editing.index, editing.action)
        // Two actions at the same time are refused unless the target is a controller. The return
        // leaves the page open with the copy as it was, so the time can still be corrected.
        if (!view().controller && hasDuplicateActionTimes(actions)) {
          notify(tx('schedule.duplicateActionTime'), { variant: 'warning' })
          return
        }
        changeActions(() => actions)
      }
      endEditing()
    },

    openLight(index) {
      const action = get().draft?.actions[index]
      const { option } = view()
      if (!action || !option) return
      // Opens the effect page alone, without the action's page under it. That is how `commitLight`
      // later knows to write straight into the draft.
      openEffect({
        editing: { index, action },
        lightState: lightStateToEdit(action, option),
        pages: ['effect'],
      })
    },

    openLightOfAction(action, lightState) {
      // The caller's newest action goes into the copy first, since `commitLight` builds on
      // `editing.action` and would otherwise lose what was changed just before.
      get().editAction(action)
      openEffect({ lightState, pages: [...get().pages, 'effect'] })
    },

    editLight: (lightState) => set({ lightState }),

    commitLight() {
      const { editing, lightState, pages } = get()
      if (!editing || !lightState) return
      const action: ScheduleAction = {
        ...editing.action,
        ...(lightState.mode === 'explicit' ? { lightState } : { multiChannelLightState: lightState }),
      }
      // Over the action's own page it stays part of what is edited there.
      if (pages.includes('action')) get().editAction(action)
      else changeActions((actions) => actions.with(editing.index, action))
      // Goes back to the action's page if there is one, and otherwise ends the editing.
      leavePage()
    },

    closePage() {
      // An unchanged page closes at once. Otherwise `leavePage` is handed to the question and
      // isn't run here.
      if (hasChangedPage()) askToDiscard(showDialog, leavePage)
      else leavePage()
    },
  }
}
