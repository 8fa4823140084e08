/*
 * Turns one disputed field of a schedule into a title and two readable versions, the user's and
 * the other one, for the sheet that lets them be compared.
 */
import type { ScheduleAction } from '../../../domain'
import { tx } from '../../../i18n'
import type { BothChanged } from '../../both-changed-sheet'
import type { Dispute } from '../../merge-edits'
import { formatRepeatRule, formatScheduleAction, type ScheduleDraft } from '../model'
import { actionDetail } from './action-texts'
import type { EditorView } from './editor-view'

/** What the user and somebody else have changed of a schedule. */
export function describeScheduleDispute(dispute: Dispute<ScheduleDraft>, view: EditorView): BothChanged {
  const { field, mine, theirs } = dispute
  // A side without a repeat rule becomes an empty text, whereas a missing action below is named as
  // removed.
  if (field === 'repeatRule') {
    return {
      title: tx('schedule.repeat'),
      mine: mine ? formatRepeatRule(mine) : '',
      theirs: theirs ? formatRepeatRule(theirs) : '',
    }
  }
  if (field === 'actions') {
    return {
      title: tx('schedule.actionContent'),
      mine: actionText(mine, view),
      theirs: actionText(theirs, view),
    }
  }
  // Nothing else than the name can be changed of a schedule that is stored.
  return { title: tx('schedule.taskName'), mine: String(mine), theirs: String(theirs) }
}

function actionText(action: ScheduleAction | undefined, view: EditorView): string {
  if (!action) return tx('feedback.bothChanged.removed')
  // Other kinds than power-on get a detail just for controllers. Elsewhere it stays empty and the
  // filter drops it, so that no separator is left dangling.
  const detail = action.kind === 'power-on' || view.controller ? actionDetail(action, view) : ''
  return [formatScheduleAction(action), detail].filter(Boolean).join(' · ')
}
