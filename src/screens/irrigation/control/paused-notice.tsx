/*
 * Shows a warning while a connected controller that supports standby is in it, with a button that
 * writes standby off.
 */
import { useTx } from '../../../i18n'
import { useTidroDevice } from '../device'
import { InlineNotice, MiniButton } from '../kit'

/** Why nothing waters, and the way out of it. */
export function PausedNotice() {
  const t = useTx()
  const isPaused = useTidroDevice(
    ({ connected, capabilities, snapshot }) =>
      connected && capabilities.supportsStandby && snapshot?.settings?.standby === true,
  )
  // Settings are written one at a time, so the button waits while another such change is under
  // way.
  const canResume = useTidroDevice((device) => device.canEdit && !device.busy)
  const onWriteSettings = useTidroDevice((device) => device.onWriteSettings)
  // The notice goes when the snapshot no longer says standby, not at the press itself.
  if (!isPaused) return null
  return (
    <InlineNotice kind="warning" title={t('tidro.control.pausedTitle')} body={t('tidro.control.pausedBody')}>
      <MiniButton
        label={t('tidro.control.resume')}
        active
        disabled={!canResume}
        onPress={() => onWriteSettings({ standby: false })}
      />
    </InlineNotice>
  )
}
