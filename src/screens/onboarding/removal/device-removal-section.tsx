import { useNavigation } from '@react-navigation/native'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { createIdempotentRequestTracker, createRequestId, getCorvaneClient } from '../../../cloud'
import { type DeviceRemovalBlocker, type DeviceRemovalPreview, deviceRemovalBlockers } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useDevices } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { BottomSheet, GlassCard, Notice, PrimaryButton, stillMissing, Text } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'
import { isTypedName } from '../../typed-name'
import { isOver, useVisit } from '../../visit'
import { mayRemove, RemovalChecks, type RemovalProof } from './removal-checks'

type DeviceRemovalSectionProps = {
  yardId: string
  /** The device's id in the cloud. */
  deviceId: string
  deviceName: string
  /** A device may be gone a moment before the page is left. Told as well when the removal has failed. */
  onRemoving?: (isRemoving: boolean) => void
  /** Called once the device is gone: leaves the screen, which has lost its subject. */
  onRemoved: () => unknown
}

/** The signal is of the visit in which it began. */
type Task = { name: 'read' | 'remove'; signal: AbortSignal }

/** For a settings screen: the button that removes a device from the garden, and its sheet. Only owners see it. */
export function DeviceRemovalSection(props: DeviceRemovalSectionProps) {
  const { yardId, deviceId } = props
  const accountId = useCorvane((account) => account.accountId)
  const isOwner = useCorvane(({ activeYard }) => activeYard?.id === yardId && activeYard.role === 'owner')
  if (!isOwner) return null
  return <Removal key={`${accountId} ${yardId} ${deviceId}`} {...props} />
}

function Removal({ yardId, deviceId, deviceName, onRemoving, onRemoved }: DeviceRemovalSectionProps) {
  const t = useTx()
  const navigation = useNavigation()
  const notify = useToast((toasts) => toasts.notify)
  const removeCloudDevice = useDevices((hub) => hub.removeCloudDevice)
  const refreshDevices = useDevices((hub) => hub.refreshDevices)
  const [isOpen, setIsOpen] = useState(false)
  const [preview, setPreview] = useState<DeviceRemovalPreview | null>(null)
  const [proof, setProof] = useState<RemovalProof>({ typedName: '', isDisconnected: false })
  const [requests] = useState(() => createIdempotentRequestTracker())

  // What is under way when somebody leaves goes on without them, and nothing else begins before it has ended.
  const { signal } = useVisit(yardId, deviceId)
  const action = useOneAction<Task>(() => () => !isOver(signal))
  const task = useRunning(action, (running) => (running?.signal === signal ? running.name : null))
  const isBusy = task !== null
  const act = (name: Task['name'], work: (isStillHere: () => boolean) => Promise<void>) => {
    if (isOver(signal)) return
    void action.run({ name, signal }, work, () => {
      onRemoving?.(false)
      // It may be gone all the same, where an answer got lost or somebody else was faster: then its page goes too.
      void refreshDevices()
      return {
        fallbackMessage: t('deviceRemoval.failed'),
        aboutDevice: deviceName,
        isMissedElsewhere: name === 'remove',
      }
    })
  }

  const read = () =>
    act('read', async (isStillHere) => {
      setIsOpen(true)
      const { removal } = getCorvaneClient().devices
      const answer = await removal.preview({ yardId, deviceId, requestId: createRequestId() })
      if (answer.yardId !== yardId || answer.deviceId !== deviceId) throw new Error('device_removal_mismatch')
      if (isStillHere()) setPreview(answer)
    })

  const remove = () =>
    act('remove', async () => {
      if (!preview || !mayRemove(preview, proof)) return
      const request = {
        yardId,
        deviceId,
        confirmation: preview.name,
        physicalRemovalConfirmed: true,
      } as const
      const requestId = requests.requestIdFor(JSON.stringify(['remove', request]))
      onRemoving?.(true)
      await removeCloudDevice({ ...request, requestId }, async () => {
        // Who has left the app for a moment comes back to no page about it either.
        if (!navigation.isFocused()) return
        requests.clear()
        setIsOpen(false)
        notify(t('light.settings.deleted'))
        await onRemoved()
      })
    })

  const blockers = preview ? deviceRemovalBlockers(preview) : []
  const names = useNamesOfUses(deviceId)
  const lack =
    preview &&
    !isBusy &&
    blockers.length === 0 &&
    ((!isTypedName(proof.typedName, preview.name) && t('deviceRemoval.typeName', { name: preview.name })) ||
      stillMissing(!proof.isDisconnected && t('deviceRemoval.isDisconnected')))

  return (
    <>
      <PrimaryButton kind="danger" icon={TrashIcon} label={t('deviceRemoval.title')} onPress={read} />
      <BottomSheet
        visible={isOpen}
        scrollable
        title={t('deviceRemoval.title')}
        subtitle={deviceName}
        onRequestClose={() => !isBusy}
        onClose={() => setIsOpen(false)}
      >
        {blockers.map((blocker) => (
          <Notice key={blocker} title={t(`deviceRemoval.blockers.${blocker}`)} body={names[blocker]} />
        ))}
        <Notice title={t('light.settings.cloudDeleteWarningTitle')} body={t('deviceRemoval.warning')} />
        {preview && (
          <>
            <Uses preview={preview} />
            <RemovalChecks name={preview.name} proof={proof} isLocked={isBusy} onChange={setProof} />
          </>
        )}
        <PrimaryButton
          kind="secondary"
          label={t(isBusy ? 'deviceRemoval.reading' : 'deviceRemoval.readAgain')}
          disabled={isBusy}
          onPress={read}
        />
        <PrimaryButton
          kind="danger"
          label={t(task === 'remove' ? 'deviceRemoval.deleting' : 'deviceRemoval.confirm')}
          disabled={isBusy || !preview || !mayRemove(preview, proof)}
          whyNot={lack}
          onPress={remove}
        />
      </BottomSheet>
    </>
  )
}

/** Of what has to let go of the device first. */
function useNamesOfUses(cloudDeviceId: string): Partial<Record<DeviceRemovalBlocker, string>> {
  const t = useTx()
  const scenes = useDevices((hub) => hub.cloudScenes)
  const groups = useDevices((hub) => hub.lightGroups)
  const localId = useDevices((hub) => hub.devices.find((one) => one.cloudDeviceId === cloudDeviceId)?.id)
  const listed = (uses: readonly { name: string }[]) =>
    uses.map(({ name }) => name).join(t('schedule.listJoin')) || undefined
  return {
    scene_references: listed(
      scenes.filter(({ actions }) => actions.some(({ deviceId }) => deviceId === cloudDeviceId)),
    ),
    group_references: listed(groups.filter(({ memberIds }) => memberIds.some((id) => id === localId))),
  }
}

/** What else goes by this device. */
function Uses({ preview }: { preview: DeviceRemovalPreview }) {
  const t = useTx()
  const lines = [
    t('deviceRemoval.uses', {
      bindings: preview.bindingCount,
      children: preview.childDeviceCount ?? 0,
      schedules: preview.activeScheduleCount,
    }),
    t('deviceRemoval.references', {
      groups: preview.groupReferenceCount,
      scenes: preview.sceneReferenceCount,
    }),
    t('deviceRemoval.unfinished', {
      commands: preview.unresolvedCommandCount,
      processes: preview.unresolvedLifecycleCount,
    }),
  ]
  return (
    <GlassCard flat style={styles.uses}>
      {lines.map((line) => (
        <Text key={line}>{line}</Text>
      ))}
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  uses: { gap: 2, padding: 14 },
})
