/*
 * Holds back navigation while a change is under way or the strip may show a preview, and offers to
 * cancel the preview first. The action that was held back goes through the dialog to the
 * cancelling, and is kept in state once that has succeeded. This opens the guard, and an effect
 * then dispatches the action again.
 */
import { type NavigationAction, usePreventRemove } from '@react-navigation/native'
import { useEffect, useState } from 'react'
import { useTx } from '../../../i18n'
import { showDialog, useErrorFeedback } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { useStillHere } from '../../still-here'
import type { LengthCalibrationState, LightLengthCalibration } from './light-length-calibration'

/** Nobody leaves a strip behind that shows a length on trial: it is ended first. */
export function useLeaveGuard(
  calibration: LightLengthCalibration | null,
  { busy, operation, mayPreview }: LengthCalibrationState,
  canEdit: boolean,
) {
  const t = useTx()
  const navigation = useAppNavigation()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()
  // The action can't be dispatched right after cancelling: the guard lets it pass only after a
  // render in which this is set.
  const [wayOut, setWayOut] = useState<NavigationAction | null>(null)
  const isChanging = busy && operation !== 'read'

  async function cancelAndLeave(action: NavigationAction) {
    const isStillHere = keepWatch()
    const isCancelled = await calibration?.cancel()
    if (isCancelled && isStillHere()) setWayOut(action)
  }

  const isBlocked = calibration !== null && canEdit && (isChanging || mayPreview) && !wayOut
  usePreventRemove(isBlocked, ({ data: { action } }) => {
    // Cancelling gives false at once while an operation runs, so the dialog would lead nowhere.
    // This includes a read during a preview.
    if (busy) {
      reportError(undefined, {
        title: t('light.calibration.waitTitle'),
        message: t('light.calibration.waitBody'),
      })
      return
    }
    showDialog({
      title: t('light.calibration.leaveTitle'),
      message: t('light.calibration.leaveBody'),
      buttons: [
        { text: t('light.calibration.keepCalibrating'), style: 'cancel' },
        { text: t('light.calibration.cancelAndLeave'), onPress: () => cancelAndLeave(action) },
      ],
    })
  })

  // Once the way is free.
  useEffect(() => {
    if (wayOut) navigation.dispatch(wayOut)
  }, [wayOut, navigation])
}
