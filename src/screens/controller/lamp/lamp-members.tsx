import { useTx } from '../../../i18n'
import type { MultiChannelLamp } from '../../../state/lamps'
import { LightGroupMembersCard } from '../../../ui'

type LampMembersProps = {
  controllerId: string
  groupId: string
  members: readonly MultiChannelLamp[]
  onOpen: (lampId: string) => void
}

export function LampMembers({ controllerId, groupId, members, onOpen }: LampMembersProps) {
  const t = useTx()
  return (
    <LightGroupMembersCard
      scopeKey={`${controllerId}:${groupId}`}
      members={members.map(({ id, type, name, on, reportedPower, brightness }) => {
        const isOn = reportedPower === 'unknown' ? null : on
        const subtitle = isOn ? t('mcl.brightnessMeta', { brightness }) : t('mcl.lightOff')
        return {
          id,
          type,
          name,
          on: isOn,
          subtitle: isOn === null ? t('power.unknown') : subtitle,
          onPress: () => onOpen(id),
        }
      })}
    />
  )
}
