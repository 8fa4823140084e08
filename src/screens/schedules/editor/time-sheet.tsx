/*
 * Shows a bottom sheet for the time of the action being edited, with a solar or a clock editor
 * depending on the kind of time it has. Each change passes the whole action with its new time to
 * editAction, and the button calls commitAction.
 */
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { BottomSheet, PrimaryButton } from '../../../ui'
import { clockTimeOr, usualClockTime } from '../form/run-end'
import { ClockTimeEditor, SolarTimeEditor } from '../form/time-editors'
import type { ScheduleEditorState } from './contract'

/** When one action happens. */
export function TimeSheet({ editor }: { editor: ScheduleEditorState }) {
  const t = useTx()
  // Set by the solar editor alone; it blocks the button in the middle of a gesture.
  const [isMoving, setIsMoving] = useState(false)
  const action = editor.isTimeOpen ? editor.editing?.action : undefined
  // The sheet still shows it on its way out.
  const [shown, setShown] = useState(action)
  // Setting state while rendering makes React render again at once. The comparison ends that loop,
  // and the check for undefined keeps the last action when the sheet closes.
  if (action && action !== shown) setShown(action)

  return (
    <BottomSheet visible={editor.isTimeOpen} title={t('schedule.execTime')} onClose={editor.closeTime}>
      {shown?.time?.kind === 'solar' && (
        <SolarTimeEditor
          labelPrefix={t('schedule.execTimePrefix')}
          value={shown.time}
          onChange={(time) => editor.editAction({ ...shown, time })}
          onGestureChange={setIsMoving}
        />
      )}
      {shown && shown.time?.kind !== 'solar' && (
        <ClockTimeEditor
          title={t('schedule.execTime')}
          labelPrefix={t('schedule.execTimePrefix')}
          value={clockTimeOr(shown.time, usualClockTime)}
          onChange={(time) => editor.editAction({ ...shown, time })}
        />
      )}
      <PrimaryButton label={t('common.done')} disabled={isMoving} onPress={editor.commitAction} />
    </BottomSheet>
  )
}
