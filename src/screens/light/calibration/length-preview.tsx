/*
 * Draws what can be done during a preview: save the length, go on adjusting or cancel, with the
 * seconds left above. It holds no state of its own; the figures come from the calibration's state,
 * and presses go back to the parent as callbacks. Both ways out need a preview that this
 * calibration owns.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { PrimaryButton, Text } from '../../../ui'
import type { LengthCalibrationState } from './light-length-calibration'

type LengthPreviewProps = {
  state: LengthCalibrationState
  /** Another look at the strip is needed first. */
  needsRefresh: boolean
  /**
   * True while a step runs or when the user may not edit. Each button adds its own conditions to
   * it.
   */
  disabled: boolean
  onSave: () => void
  onContinue: () => void
  onCancel: () => void
}

/** While the strip shows the chosen end: is it the right one? */
export function LengthPreview({ state, needsRefresh, disabled, ...actions }: LengthPreviewProps) {
  const t = useTx()
  // ownsPreview is false for a preview that another connection started or whose receipt wasn't
  // good enough. Going on and cancelling are then disabled, and the hint says to wait instead of
  // to restart.
  const { busy, operation, canSave, ownsPreview, uncertain, remainingSeconds } = state
  const isSaving = operation === 'save'

  // While needsRefresh holds, the save button is left out, and the parent shows its refresh button
  // above.
  return (
    <View style={styles.preview}>
      <View style={styles.texts}>
        <Text kind="section" role="heading">
          {t('light.calibration.question')}
        </Text>
        <Text style={styles.figures}>
          {t('light.calibration.remaining', { seconds: remainingSeconds, count: remainingSeconds })}
        </Text>
        {!busy && !canSave && (
          <Text style={styles.figures}>
            {t(ownsPreview ? 'light.calibration.restartHint' : 'light.calibration.waitForPreview')}
          </Text>
        )}
      </View>
      {!needsRefresh && (
        <PrimaryButton
          icon={CheckIcon}
          label={t(isSaving ? 'light.calibration.saving' : 'light.calibration.save')}
          isRunning={isSaving}
          disabled={disabled || !canSave || uncertain}
          onPress={actions.onSave}
        />
      )}
      <PrimaryButton
        kind="secondary"
        label={t('light.calibration.continueAdjusting')}
        disabled={disabled || !ownsPreview}
        onPress={actions.onContinue}
      />
      <PrimaryButton
        kind="secondary"
        label={t('light.calibration.cancel')}
        disabled={disabled || !ownsPreview}
        onPress={actions.onCancel}
      />
    </View>
  )
}

/**
 * With tabular figures each digit is equally wide, so the text doesn't jitter as the seconds run
 * down.
 */
const styles = StyleSheet.create({
  preview: { gap: 8 },
  texts: { gap: 2, marginBottom: 4 },
  figures: { fontVariant: ['tabular-nums'] },
})
