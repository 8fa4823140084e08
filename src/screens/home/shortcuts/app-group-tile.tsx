// The app doesn't use this yet.

import { nextLightGroupPower } from '../../../light-protocol'
import { type AppLightGroup, useUnifiedGroups } from '../../../state/unified-groups'
import { useAppNavigation } from '../../navigation'
import { useAppGroupSwitch } from '../../scenes'
import { GroupTile } from './group-tile'

/** A group of lamps on several controllers. */
export function AppGroupTile({ group }: { group: AppLightGroup }) {
  // Only the group comes in from outside: its power, the right to switch it and the pending state
  // are read from the store by its id.
  const navigation = useAppNavigation()
  const switchGroup = useAppGroupSwitch()
  const power = useUnifiedGroups((groups) => groups.power(group.id))
  const next = nextLightGroupPower(power)
  // The right is asked for the very power a press would bring, so the answer can change with the
  // group's power. Without a next power nothing is asked and the tile stays disabled.
  const mayAct = useUnifiedGroups((groups) => next !== null && groups.canControl(group.id, next))
  // It also disables the tile, so a second press waits until the id has left pendingIds.
  const isPending = useUnifiedGroups(({ pendingIds }) => pendingIds.has(group.id))

  return (
    <GroupTile
      name={group.name}
      power={power}
      isPending={isPending}
      isReversible={false}
      isDisabled={!mayAct || isPending}
      onOpen={() => navigation.navigate('UnifiedGroup', { groupId: group.id })}
      onSwitch={(on) => switchGroup(group, on)}
    />
  )
}
