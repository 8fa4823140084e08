/*
 * Tells whether the lighting on the controls is a draft or saved, and how far the lamps are with
 * what was saved. It holds no state and asks the cloud nothing itself: the parent passes in the
 * memory, the saved record and the flags of the waiting, and a refresh goes back through
 * onRefresh. From these come one line about the draft, an update item while the lamps are not in
 * sync, and notes on how the lighting was applied. Until the lighting is known, a placeholder or a
 * retry takes the place of the controls.
 */
import { CheckCircleIcon } from 'phosphor-react-native/src/icons/CheckCircle'
import { PencilSimpleIcon } from 'phosphor-react-native/src/icons/PencilSimple'
import { StyleSheet, View } from 'react-native'
import type { ControllerSavedLighting } from '../../../cloud'
import type { ControllerLightingMemory } from '../../../cloud-control'
import { useTx } from '../../../i18n'
import { darkColors, Placeholder, SpokenText, Text, TextLink, useSpoken } from '../../../ui'
import { LoadFailure } from '../../load-failure'
import { type DeviceUpdateItem, DeviceUpdateStatus } from '../updates'

type LightingMemoryStatusProps = {
  dirty: boolean
  memory: ControllerLightingMemory
  saved: ControllerSavedLighting | null
  /** The lamps have been waited for long enough. */
  timedOut?: boolean
  readFailed?: boolean
  refreshing: boolean
  onRefresh: () => void
}

/** Whether what the controls show is saved, and whether the lamps have it. */
export function LightingMemoryStatus(props: LightingMemoryStatusProps) {
  const { dirty, memory, saved, timedOut = false, readFailed = false, refreshing, onRefresh } = props
  const t = useTx()
  // A record may exist with null settings. It counts as nothing saved, so the check icon, the
  // update item and the notes all stay away.
  const savedLighting = saved?.settings ? saved : null
  const isSettled = savedLighting?.syncStatus === 'in_sync'
  const refresh = {
    label: t(refreshing ? 'controllerCloud.syncRefreshing' : 'controllerCloud.syncRefresh'),
    disabled: refreshing,
    onPress: onRefresh,
  }

  // An unsaved edit outranks an existing save. With neither, memory.source decides which of the
  // two remaining draft texts is shown.
  function draftKey() {
    if (dirty) return 'controllerCloud.lightingDraft'
    if (savedLighting) return 'controllerCloud.lightingSaved'
    return memory.source ? 'controllerCloud.lightingLegacyDraft' : 'controllerCloud.lightingDefaultDraft'
  }
  // A blocked status is an answer the cloud has already given, so it outranks a failed read, which
  // in turn outranks the end of the waiting time.
  function syncStatusKey() {
    if (savedLighting?.syncStatus === 'blocked') return 'deviceUpdates.failed'
    if (readFailed) return 'deviceUpdates.readFailed'
    return timedOut ? 'deviceUpdates.unconfirmed' : 'deviceUpdates.updatingStatus'
  }
  // The key is built from the status, so each status that can get here needs its own text under
  // controllerCloud.syncStatus.
  function syncMessage({ syncStatus }: ControllerSavedLighting) {
    if (readFailed) return t('controllerCloud.lightingSyncReadFailed')
    if (timedOut) return t('controllerCloud.lightingSyncUnconfirmed')
    return t(`controllerCloud.syncStatus.${syncStatus}`)
  }
  // Empty once the lamps are in sync. The refresh link then moves up to the draft line, so it is
  // offered in one place at a time. After a timeout or a failed read the item stops being pending,
  // although the saved status may still say so.
  const items: DeviceUpdateItem[] =
    savedLighting && !isSettled
      ? [
          {
            id: 'lighting',
            title: t('controllerCloud.lightingConfiguration'),
            status: t(syncStatusKey()),
            message: syncMessage(savedLighting),
            pending: savedLighting.syncStatus === 'pending' && !timedOut && !readFailed,
            action: refresh,
          },
        ]
      : []

  const draft = t(draftKey())
  useSpoken(draft, { onlyChanges: true })
  const StatusIcon = savedLighting && !dirty ? CheckCircleIcon : PencilSimpleIcon
  const { application } = savedLighting ?? {}
  // A save without application details gives 0 here and therefore no note.
  const overridden = application?.overriddenMemberIds.length ?? 0
  const notes = [
    ...(application?.kind === 'legacy' ? [t('controllerCloud.lightingLegacyScene')] : []),
    ...(overridden > 0 ? [t('controllerCloud.lightingDefaultsOverridden', { count: overridden })] : []),
  ]

  // The scope key leaves out the revision: saving the same lamp again stays in the same scope,
  // while another yard, controller or target begins a new one.
  return (
    <View>
      <View style={styles.line}>
        <StatusIcon size={16} color={darkColors.mutedStrong} />
        <Text color="text" role="status" style={styles.draft}>
          {draft}
        </Text>
        {isSettled && (
          <View style={styles.refresh}>
            <TextLink {...refresh} />
          </View>
        )}
      </View>
      {savedLighting && (
        <DeviceUpdateStatus
          items={items}
          scopeKey={JSON.stringify([savedLighting.yardId, savedLighting.controllerId, savedLighting.target])}
        />
      )}
      {notes.map((note) => (
        <SpokenText key={note} kind="detail">
          {note}
        </SpokenText>
      ))}
    </View>
  )
}

/** In place of the controls, until it is known what they show. */
export function LightingMemoryState({ failed, onRetry }: { failed: boolean; onRetry: () => void }) {
  const t = useTx()
  if (!failed) return <Placeholder count={2} label={t('controllerCloud.lightingLoading')} />
  return <LoadFailure title={t('controllerCloud.lightingLoadFailed')} action="retry" onReload={onRetry} />
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, minHeight: 28 },
  draft: { flexGrow: 1, flexBasis: 120 },
  refresh: { marginLeft: 'auto', maxWidth: '100%' },
})
