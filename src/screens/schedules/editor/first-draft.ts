// What the editor begins with: a stored schedule, or a new one for a target.

import type { ScheduleDefinition } from '../../../domain'
import { tx } from '../../../i18n'
import { isSame } from '../../merge-edits'
import {
  atSunset,
  createScheduleDraft,
  everyDay,
  type ScheduleDraft,
  type ScheduleTargetOption,
  type SolarTime,
  scheduleTargetKey,
} from '../model'
import type { EditorRequest, EditorValues, EditorWorld } from './contract'
import { findOpenedSchedule, targetOptions } from './editor-view'
import { reconcileActionForTarget, withinRunLimits } from './fit-actions'
import { firstScheduleName } from './schedule-name'

/**
 * Three outcomes: a stored schedule that was found, a new draft for the requested target, or no
 * draft at all, where the pending name, rule and solar time wait until a target is chosen.
 */
export function openingValues(request: EditorRequest, world: EditorWorld): EditorValues {
  const opened = findOpenedSchedule(request, world)
  // A stored schedule's own kind outranks the requested one. It has to be settled first, since the
  // target options depend on it.
  const kind = opened?.kind ?? request.kind ?? 'fixed-time'
  const pending = { name: tx('schedule.newName'), repeatRule: everyDay(), solarTime: atSunset() }
  const values: EditorValues = {
    request,
    kind,
    draft: null,
    base: null,
    pending,
    pages: [],
    isTimeOpen: false,
    editing: null,
    lightState: null,
    isBusy: false,
    opened: { draft: null, pending },
    calendar: null,
  }
  if (opened) return { ...values, ...asOpened(valuesOf(opened, request, world), pending) }
  const key = request.target && scheduleTargetKey(request.target.ref)
  const option = targetOptions({ request, kind }, world).find((candidate) => candidate.key === key)
  if (!option || !request.target) return values
  // The seed from the request replaces the option's, so its name and defaults shape the draft,
  // while the option still decides what the actions may be.
  const draft = fitted(firstDraft({ ...option, seed: request.target }, kind), option)
  return { ...values, ...asOpened({ draft }, pending) }
}

/** Nothing of it is unsaved work yet. */
export const asOpened = <Values extends { draft: ScheduleDraft }>(
  values: Values,
  pending: EditorValues['pending'],
) => ({ ...values, opened: { draft: values.draft, pending } })

/**
 * With a draft the pending values no longer matter. Both comparisons are by content, so undoing a
 * change by hand leaves nothing unsaved.
 */
export const hasUnsavedWork = ({ draft, pending, opened }: EditorValues): boolean =>
  draft ? !isSame(draft, opened.draft) : !isSame(pending, opened.pending)

export function valuesOf(
  schedule: ScheduleDefinition,
  request: EditorRequest,
  world: EditorWorld,
): Pick<EditorValues, 'kind' | 'base'> & { draft: ScheduleDraft } {
  const { kind } = schedule
  const key = scheduleTargetKey(schedule.target)
  const option = targetOptions({ request, kind }, world).find((candidate) => candidate.key === key)
  const draft = draftOf(schedule)
  // Stored actions are merely brought within the run limits, not reconciled as new ones are. If
  // the target is gone they stay untouched. The result also becomes the opened draft, so this
  // adjustment doesn't count as unsaved work.
  const actions = option ? draft.actions.map((action) => withinRunLimits(action, option)) : draft.actions
  return { kind, base: schedule, draft: { ...draft, actions } }
}

export function draftOf(schedule: ScheduleDefinition): ScheduleDraft {
  // The deep copy keeps edits away from the stored schedule. Both bindings are left out of the
  // draft; they remain on `base`, where the lock on the target looks for them.
  const { deliveryBinding, deviceScheduleBinding, ...draft } = structuredClone(schedule)
  return draft
}

export function firstDraft({ seed }: ScheduleTargetOption, kind: ScheduleDraft['kind']): ScheduleDraft {
  const draft = createScheduleDraft(seed, kind)
  return { ...draft, name: firstScheduleName(draft.name, seed.name) }
}

/**
 * Reconciling comes first, because the limits have to be applied to the action in the form that
 * the target gets.
 */
export const fitted = (draft: ScheduleDraft, option: ScheduleTargetOption): ScheduleDraft => ({
  ...draft,
  actions: draft.actions.map((action) => withinRunLimits(reconcileActionForTarget(action, option), option)),
})

/**
 * Each action gets its own copy of the time, so that they don't share one object.
 */
export const atTime = (draft: ScheduleDraft, time: SolarTime): ScheduleDraft => ({
  ...draft,
  actions: draft.actions.map((action) => ({ ...action, time: { ...time } })),
})

/** The one trigger of all actions. */
export function solarTimeOf(draft: ScheduleDraft | null, pending: EditorValues['pending']): SolarTime {
  if (!draft) return pending.solarTime
  // The first action speaks for all. No action, no time or a clock time gives sunset.
  const time = draft.actions[0]?.time
  return time?.kind === 'solar' ? time : atSunset()
}
