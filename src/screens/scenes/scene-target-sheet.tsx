/*
 * Lets the user add or change one action of a scene in a bottom sheet with two steps. The sheet
 * state from useTargetSheet decides the step: without a target the list is shown, with one the
 * choice between on and off. Picking from the list sets the target, and confirming turns target
 * and power into an action, hands it to onConfirm and closes the sheet.
 */
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { StyleSheet, View } from 'react-native'
import type { CloudSceneAction } from '../../domain'
import { useTx } from '../../i18n'
import { useDevices } from '../../state/devices'
import {
  BottomSheet,
  ChoiceChips,
  GlassCard,
  GroupIcon,
  type Icon,
  Message,
  PrimaryButton,
  Row,
  StripDeviceIcon,
} from '../../ui'
import { useAppNavigation } from '../navigation'
import { UnknownDevices, useAreDevicesUnread } from '../unknown-devices'
import { type SceneTarget, sceneTargets } from './scene-targets'
import type { TargetSheet } from './use-target-sheet'

type SceneTargetSheetProps = { sheet: TargetSheet; onConfirm: (action: CloudSceneAction) => void }

/** First which light, then whether it goes on or off. */
export function SceneTargetSheet({ sheet, onConfirm }: SceneTargetSheetProps) {
  const t = useTx()
  const { isOpen, close, target, setTarget, on } = sheet

  // Renames the target's fields to those of an action, so deviceId holds a group's id when the
  // kind is a group. The target { id: 'pool', kind: 'light-group' } with on set gives { deviceId:
  // 'pool', targetKind: 'light-group', on: true }.
  function confirm({ id, kind }: SceneTarget) {
    onConfirm({ deviceId: id, targetKind: kind, on })
    close()
  }

  return (
    <BottomSheet
      visible={isOpen}
      scrollable
      title={t(target ? 'scenes.setRunAction' : 'scenes.chooseDevice')}
      subtitle={t('scenes.cloudPowerOnly')}
      onClose={close}
    >
      {target ? (
        <View style={styles.step}>
          <PowerChoice sheet={sheet} target={target} />
          <PrimaryButton label={t('scenes.saveAction')} onPress={() => confirm(target)} />
          <PrimaryButton kind="secondary" label={t('scenes.rechoose')} onPress={() => setTarget(null)} />
        </View>
      ) : (
        <TargetList onChoose={setTarget} onLeave={close} />
      )}
    </BottomSheet>
  )
}

function PowerChoice({ sheet: { on, setOn }, target }: { sheet: TargetSheet; target: SceneTarget }) {
  const t = useTx()
  // The chips deal in their visible labels, so the label is compared to get back to a boolean. The
  // two texts must therefore differ in every language; if they were equal, either chip would
  // switch on.
  const labels = { on: t('scenes.open'), off: t('scenes.close') }
  return (
    <GlassCard flat>
      <Row icon={iconOf(target)} title={target.name} subtitle={target.model ?? t('home.lightGroup')} />
      <View style={styles.power}>
        <ChoiceChips
          options={[labels.on, labels.off]}
          value={on ? labels.on : labels.off}
          onChange={(label) => setOn(label === labels.on)}
        />
      </View>
    </GlassCard>
  )
}

type TargetListProps = { onChoose: (target: SceneTarget) => void; onLeave: () => void }

function TargetList({ onChoose, onLeave }: TargetListProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  // Devices and groups are selected separately, so each selector returns the hub's own value and
  // not an object built anew on each call.
  const devices = useDevices((hub) => hub.devices)
  const lightGroups = useDevices((hub) => hub.lightGroups)
  const areUnread = useAreDevicesUnread()
  const targets = sceneTargets({ devices, lightGroups })
  // Must come before the next check: an empty list proves nothing while the devices are unread.
  // Targets that are already known are shown either way.
  if (targets.length === 0 && areUnread) return <UnknownDevices />
  if (targets.length === 0) {
    return (
      <Message icon={LightbulbIcon} title={t('scenes.noValidDevice')} body={t('scenes.emptyHint')}>
        <PrimaryButton
          label={t('scenes.addDeviceFirst')}
          onPress={() => {
            // Closes the sheet before leaving, or it would still be open when the user comes back
            // from adding a device.
            onLeave()
            navigation.navigate('AddDevice')
          }}
        />
      </Message>
    )
  }
  return (
    <GlassCard flat>
      {targets.map((target) => (
        <SceneTargetChoice
          key={`${target.kind}:${target.id}`}
          icon={iconOf(target)}
          title={target.name}
          subtitle={target.model ?? t('home.lightGroup')}
          onPress={() => onChoose(target)}
        />
      ))}
    </GlassCard>
  )
}

type SceneTargetChoiceProps = { icon: Icon; title: string; subtitle: string; onPress: () => void }

/**
 * Hands its props on to Row unchanged; the narrower type limits callers to a choice with an icon,
 * two texts and a press.
 */
export const SceneTargetChoice = (props: SceneTargetChoiceProps) => <Row {...props} />

/**
 * Any kind other than a group gets the strip icon, so a new kind of target would need its own case
 * here.
 */
const iconOf = ({ kind }: SceneTarget): Icon => (kind === 'light-group' ? GroupIcon : StripDeviceIcon)

const styles = StyleSheet.create({
  step: { gap: 12 },
  power: { padding: 14 },
})
