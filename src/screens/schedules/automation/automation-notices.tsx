/*
 * Short notices for the automation tab: that the list is narrowed to one device, that the
 * controllers couldn't be read, and that something kept doesn't run. The first and the last draw
 * what they are given, while ControllersFailed follows the stores itself and offers to read again.
 */
import { FunnelSimpleIcon } from 'phosphor-react-native/src/icons/FunnelSimple'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useControllerSchedules } from '../../../state/controller-schedules'
import { useControllers } from '../../../state/controllers'
import { deviceScheduleSaveError } from '../../../state/schedules'
import { darkColors, GlassCard, Notice, SmallButton, Text, TextLink, useErrorFeedback } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'

/** Whose schedules are listed, when the tab was opened for one device. */
export function TargetFilter({ name, onClear }: { name: string; onClear: () => void }) {
  // Holds no state: clearing is left to the caller, who owns the target.
  const t = useTx()
  return (
    <GlassCard flat style={styles.filter}>
      <FunnelSimpleIcon size={20} color={darkColors.amberText} />
      <View style={styles.texts}>
        <Text isStrong color="text">
          {t('automation.viewing', { name })}
        </Text>
        <Text kind="detail">{t('automation.filterMeta')}</Text>
      </View>
      <TextLink label={t('automation.clear')} aria-label={t('automation.clearFilter')} onPress={onClear} />
    </GlassCard>
  )
}

/** The controllers' schedules are those of the last time that the controllers were read; after a start there may be none. */
export function ControllersFailed() {
  const t = useTx()
  // Listens only to whether there is an error, so one error following another doesn't draw the
  // notice anew.
  const hasFailed = useControllers(({ error }) => error !== null)
  const refresh = useControllers((controllers) => controllers.refresh)
  const hasSchedules = useControllerSchedules(({ snapshots }) => snapshots.size > 0)
  const reportError = useErrorFeedback()
  const action = useOneAction()
  // While nothing runs the mark is null, which Boolean turns into false; the mark given below is
  // `true`.
  const isRunning = useRunning(action, Boolean)
  // Must stay below the hooks: leaving earlier would change how many of them run from one draw to
  // the next.
  if (!hasFailed) return null

  const read = () =>
    action.run(true, (isStillHere) =>
      refresh().catch((failure) => {
        // The failure is caught either way, but told only while somebody is still here to see it.
        if (isStillHere())
          reportError(failure, { message: deviceScheduleSaveError(failure, t('mcl.scheduleReadFailed')) })
      }),
    )
  // The body depends on whether older schedules are there to show or there are none at all.
  return (
    <Notice
      title={t('automation.controllersFailed')}
      body={t(hasSchedules ? 'feedback.refreshUnavailable' : 'yards.loadFailedBody')}
    >
      <SmallButton label={t('common.reload')} isRunning={isRunning} onPress={read} />
    </Notice>
  )
}

const styles = StyleSheet.create({
  filter: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 10, paddingHorizontal: 14 },
  texts: { flex: 1 },
})

/** On the card of something that is only kept. */
export function NotRunYet({ waters = false }: { waters?: boolean }) {
  // The second line appears only when `waters` is given; it is false by default.
  const t = useTx()
  return (
    <View>
      <Text kind="label" color="text">
        {t('schedule.doesNotRun')}
      </Text>
      {waters && <Text kind="detail">{t('schedule.waterByProgram')}</Text>}
    </View>
  )
}
