/*
 * Turns the members of a group into the entries of a foldable card, those that are away first and
 * otherwise in their given order.
 */
import { useTx } from '../../../i18n'
import { isAway, type MultiChannelLamp } from '../../../state/lamps'
import { LightGroupMembersCard } from '../../../ui'

type LampMembersProps = {
  controllerId: string
  groupId: string
  members: readonly MultiChannelLamp[]
  onOpen: (lampId: string) => void
}

export function LampMembers({ controllerId, groupId, members, onOpen }: LampMembersProps) {
  const t = useTx()
  function present({ id, type, name, on, online = 'online', reportedPower, brightness }: MultiChannelLamp) {
    // A lamp without an online state counts as online.
    const isSilent = isAway({ online })
    // Null stands for unknown: the last known power of a lamp that is away, or whose power wasn't
    // reported, isn't shown as a fact.
    const isOn = isSilent || reportedPower === 'unknown' ? null : on
    function subtitle() {
      if (isSilent) return t(`controllerCloud.online.${online}`)
      if (isOn === null) return t('power.unknown')
      return isOn ? t('mcl.brightnessMeta', { brightness }) : t('mcl.lightOff')
    }
    return { id, type, name, on: isOn, subtitle: subtitle(), onPress: () => onOpen(id) }
  }
  // The list is folded at first, and shows then what is wrong.
  const awayFirst = [...members.filter(isAway), ...members.filter((member) => !isAway(member))]
  return <LightGroupMembersCard scopeKey={`${controllerId}:${groupId}`} members={awayFirst.map(present)} />
}
