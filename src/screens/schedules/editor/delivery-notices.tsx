/*
 * Renders the notices and the card that tell how a schedule stands with the device meant to run
 * it: a strip's calendar, nothing at all, or a controller. The components hold no state. What they
 * show comes from the editor view or the controller target, and their buttons call back into the
 * editor or navigate. A controller has two parts here, one that gives the reason it refuses the
 * schedule and one that shows its sync state and the use of its zones.
 */
import { StyleSheet, View } from 'react-native'
import { CONTROLLER_SCHEDULE_LIMIT, type ControllerScheduleSyncStatus } from '../../../domain'
import { type MessageKey, useTx } from '../../../i18n'
import { GlassCard, Notice, Row, SmallButton, Text } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { Label } from '../form/labels'
import { isIrrigationZone, withZoneNames } from '../model'
import type { ScheduleEditorState } from './contract'
import type { CalendarObstacle, ControllerTarget, EditorView } from './editor-view'
import { obstacleKeys } from './why-not-save'

type CalendarNoticeProps = { obstacle: CalendarObstacle; onRetry: () => void }

/** Why a strip can't take the schedule. */
export function CalendarNotice({ obstacle, onRetry }: CalendarNoticeProps) {
  const t = useTx()
  return (
    <Notice tone={obstacle === 'failed' ? 'danger' : 'info'} title={t(obstacleKeys[obstacle])}>
      {obstacle === 'failed' && <SmallButton label={t('common.retry')} onPress={onRetry} />}
    </Notice>
  )
}

/** For a schedule that nothing runs. An irrigation zone is watered by its controller's programs, so they are a tap away. */
export function OnlyKeptNotice({ option }: Pick<EditorView, 'option'>) {
  const t = useTx()
  const navigation = useAppNavigation()
  const target = option?.seed.ref
  // The link needs the id of the controlling device, which an endpoint carries as its parent. A
  // missing option, another kind of target or an endpoint that is no irrigation zone gets the
  // plain notice without a button.
  if (target?.kind !== 'endpoint' || !isIrrigationZone(target)) {
    return <Notice tone="info" title={t('schedule.notRunYet')} />
  }
  const deviceId = target.parentDeviceId
  return (
    <Notice tone="info" title={t('schedule.notRunYet')} body={t('schedule.waterByProgram')}>
      <SmallButton
        label={t('schedule.openPrograms')}
        onPress={() => navigation.navigate('IrrigationDevice', { deviceId, tab: 'programs' })}
      />
    </Notice>
  )
}

type ControllerProps = { target: ControllerTarget; editor: ScheduleEditorState }

/** Why a controller can't take the schedule. */
export function ControllerNotice({ target, editor }: ControllerProps) {
  const t = useTx()
  const { snapshot, hasRoom, error, isUncertain } = target
  // Comes before the error and the room: as long as the last change is in doubt, retrying it is
  // the one thing offered.
  if (isUncertain) {
    return (
      <Notice title={t('mcl.scheduleUncertain')}>
        <SmallButton label={t('mcl.retryLastChange')} onPress={editor.retryController} />
      </Notice>
    )
  }
  // The fixed text kept in `unworded` is swapped for a translated message; other errors are shown
  // as they came.
  if (error) return <Notice title={error === unworded ? t('mcl.scheduleReadFailed') : error} />
  // Without a snapshot `hasRoom` is false too, so this test keeps an unread controller from being
  // reported as full.
  if (!snapshot || hasRoom) return null
  return <Notice title={t('schedule.zoneFull', { count: CONTROLLER_SCHEDULE_LIMIT })} />
}

/** How the controller stands with its schedules, and how many each zone has. */
export function ControllerCard({ target, editor }: ControllerProps) {
  const t = useTx()
  const { controller, snapshot, error } = target
  // Used while there is no snapshot. Once one has been read its sync status is shown, even if a
  // later error is set.
  const unreadKey = error ? 'deviceUpdates.readFailed' : 'mcl.scheduleLoading'
  // Counts schedules, not switchings: one that turns zone 2 on and off again has two transitions
  // there but adds 1.
  const usageOf = (outputId: string) =>
    snapshot?.schedules.filter(({ transitions }) =>
      transitions.some(({ outputIds }) => outputIds.some((id) => id === outputId)),
    ).length ?? 0
  const usage = controller?.outputs.map(({ id, name }) =>
    t('schedule.zoneUsage', {
      zone: withZoneNames(name),
      count: usageOf(id),
      limit: CONTROLLER_SCHEDULE_LIMIT,
    }),
  )

  return (
    <GlassCard flat>
      <View style={styles.texts}>
        <Label>{t(snapshot ? syncKeys[snapshot.sync.status] : unreadKey)}</Label>
        {snapshot && usage && (
          <View>
            <Text>{t('schedule.zoneSchedules')}</Text>
            <Text>{usage.join(' · ')}</Text>
          </View>
        )}
        <Text>{t('schedule.controllerConfirms')}</Text>
      </View>
      <Row title={t('deviceUpdates.refreshSchedules')} onPress={editor.refreshController} />
    </GlassCard>
  )
}

/** Kept for a failure that has no text of its own. */
const unworded = '控制器定时请求失败，请稍后重试'

/**
 * The record type demands an entry for every status, so a new one fails to compile until it has a
 * text here.
 */
const syncKeys: Record<ControllerScheduleSyncStatus, MessageKey> = {
  unknown: 'deviceUpdates.unconfirmed',
  pending: 'schedule.syncPending',
  in_sync: 'schedule.syncInSync',
  failed: 'deviceUpdates.failed',
  superseded: 'deviceUpdates.unconfirmed',
  retired: 'schedule.syncBlocked',
}

const styles = StyleSheet.create({
  texts: { gap: 8, padding: 14 },
})
