// The light groups of the scenes hub. Each row reads its own group's power.

import { StyleSheet, View } from 'react-native'
import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import type { YardLightGroup } from '../../device-hub'
import { useTx } from '../../i18n'
import { type LightGroupPower, nextLightGroupPower } from '../../light-protocol'
import { useCorvane } from '../../state/account'
import { canSwitchControllerGroup, controllerGroupPower, useControllers } from '../../state/controllers'
import { useAreStripsSwitching, useStripGroupPower } from '../../state/devices'
import { useMayControl } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { DevicePowerButton, GroupIcon, radii } from '../../ui'
import { useAppNavigation } from '../navigation'
import { FavoriteCard } from './favorite-card'
import type { LightSwitches } from './light-switches'
import type { LampGroupSwitch } from './use-lamp-group-switch'

/**
 * The switches come from the section, which makes one set for its rows.
 */
type StripGroupRowProps = { group: YardLightGroup; lights: LightSwitches }

export function StripGroupRow({ group, lights }: StripGroupRowProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  const power = useStripGroupPower(group.memberIds)
  // Only shown as progress. The button stays usable meanwhile, since strip switches may be pressed
  // again while others are on their way.
  const isSwitching = useAreStripsSwitching(group.memberIds)

  return (
    <GroupRow
      shortcutKey={homeShortcutKey({ kind: 'strip-group', id: group.id })}
      isFavoriteByDefault={group.homeVisible}
      name={group.name}
      detail={t('sceneHub.stripMembers', { count: group.memberIds.length })}
      power={power}
      isPending={isSwitching}
      isReversible
      isDisabled={!mayControl}
      onOpen={() => navigation.navigate('LightGroup', { groupId: group.id })}
      onSwitch={(on) => lights.group(group, on)}
    />
  )
}

/**
 * The controller comes along because a group is addressed through it: for the shortcut key, the
 * route, the pending state and the switch.
 */
type ControllerGroupRowProps = {
  controller: MultiChannelController
  group: ControllerGroup
  onSwitch: LampGroupSwitch
}

export function ControllerGroupRow({ controller, group, onSwitch }: ControllerGroupRowProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  // Without an active garden the role falls back to the lowest one here, a guest's.
  const role = useCorvane(({ activeYard }) => activeYard?.role ?? 'guest')
  const canSwitch = canSwitchControllerGroup(controller, group, role)
  // Changes are tracked per controller under a key with the kind in front: group `g2` is looked up
  // as `group:g2`. The key must match the one under which the switch records its change, or the
  // row never looks busy.
  const isPending = useControllers(({ isMutating }) => isMutating(controller.id, `group:${group.id}`))
  // A group without cloud data counts as not configured: the optional chain gives undefined, which
  // isn't 'ready', and `blockedReason` is then never read.
  const isConfigured = group.cloud?.configuration.status === 'ready' && group.cloud.blockedReason === null

  // Missing configuration goes first, since it concerns guests as well. After that a hint appears
  // just for somebody who may control the garden and still can't switch this group; for a guest
  // the disabled button has to do.
  function status() {
    if (!isConfigured) return t('sceneHub.configurationPending')
    return canSwitch || !mayControl ? null : t('sceneHub.openDetails')
  }

  return (
    <GroupRow
      shortcutKey={homeShortcutKey({ kind: 'controller-group', id: group.id, controllerId: controller.id })}
      name={group.name}
      detail={[
        group.type === 'tw' ? 'TW' : 'RGBTW',
        t('sceneHub.memberCount', { count: group.memberIds.length }),
        controller.name,
      ].join(' · ')}
      status={status()}
      power={controllerGroupPower(controller, group)}
      isPending={isPending}
      isReversible
      isDisabled={!canSwitch}
      onOpen={() =>
        navigation.navigate('MultiChannelLightLamp', {
          deviceId: controller.id,
          targetKind: 'group',
          targetId: group.id,
        })
      }
      onSwitch={(on) => onSwitch(controller, group, on)}
    />
  )
}

/**
 * What the rows of the three kinds of group have in common. Rights and progress are decided by the
 * row that uses it.
 */
type GroupRowProps = {
  shortcutKey: string
  isFavoriteByDefault?: boolean
  name: string
  detail: string
  status?: string | null
  /**
   * The power of the group as a whole, from which the row itself works out what the next press
   * does.
   */
  power: LightGroupPower
  isPending: boolean
  /** Takes a press also while the last one is on its way. */
  isReversible: boolean
  isDisabled: boolean
  onOpen: () => void
  onSwitch: (on: boolean) => void
}

/**
 * Turns a group's power into a card with a power button. The caller gets the wanted state in
 * `onSwitch` and needn't derive it from the current one.
 */
export function GroupRow(props: GroupRowProps) {
  const { shortcutKey, name, power, isPending, isReversible, isDisabled, onOpen, onSwitch } = props
  const t = useTx()
  // Null means that no next state can be told from the power.
  const next = nextLightGroupPower(power)
  // Names what a press will do, not how the lights are: a `next` of true reads as turning on,
  // although the group may be off at that moment. Null must be tested first, or it would pass for
  // false and read as turning off.
  const label = next === null ? 'power.unknown' : next ? 'power.turnOn' : 'power.turnOff'

  // A mixed group is lit like one that is on. When `next` is null the button is disabled whatever
  // the rights are, and the test in `onPress` also keeps null from reaching `onSwitch`.
  return (
    <FavoriteCard
      name={name}
      shortcutKey={shortcutKey}
      isFavoriteByDefault={props.isFavoriteByDefault}
      side={
        <View style={styles.icon}>
          <GroupIcon size={26} />
        </View>
      }
      isLit={power === 'on' || power === 'mixed'}
      detail={props.detail}
      detailLines={3}
      status={props.status}
      onPress={onOpen}
      control={
        <DevicePowerButton
          state={power}
          label={`${name} · ${t(label)}`}
          pending={isPending}
          isReversible={isReversible}
          disabled={isDisabled || next === null}
          onPress={() => next !== null && onSwitch(next)}
        />
      }
    />
  )
}

/**
 * Width and margins take up 14 + 44 + 4 = 62, and the card's body adds 10 of its own, so the name
 * starts 72 from where the icon's box is laid out.
 */
const styles = StyleSheet.create({
  icon: {
    width: 44,
    height: 44,
    marginLeft: 14,
    marginRight: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    backgroundColor: 'rgba(222,179,101,0.07)',
  },
})
