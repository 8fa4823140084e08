// The app doesn't use this yet.

import { useTx } from '../../i18n'
import { nextLightGroupPower } from '../../light-protocol'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { type AppLightGroup, useUnifiedGroups } from '../../state/unified-groups'
import { useAppNavigation } from '../navigation'
import { GroupRow } from './group-rows'
import { useAppGroupSwitch } from './use-app-group-switch'

/** A group of lamps on several controllers. */
export function AppGroupRow({ group }: { group: AppLightGroup }) {
  const t = useTx()
  // Lets the card open the group's own screen, which needs no right to switch it.
  const navigation = useAppNavigation()
  const switchGroup = useAppGroupSwitch()
  const power = useUnifiedGroups((groups) => groups.power(group.id))
  const next = nextLightGroupPower(power)
  // Asks for the right to the very change a press would make, on or off. With a null `next` there
  // is nothing to ask for, and the row can't be switched.
  const mayAct = useUnifiedGroups(({ canControl }) => next !== null && canControl(group.id, next))
  // Besides showing progress this locks the button: `isReversible` is false here, so another press
  // has to wait until the id has left `pendingIds`.
  const isPending = useUnifiedGroups(({ pendingIds }) => pendingIds.has(group.id))

  return (
    <GroupRow
      shortcutKey={homeShortcutKey({ kind: 'app-group', id: group.id })}
      isFavoriteByDefault={group.homeVisible}
      name={group.name}
      detail={`${group.type.toUpperCase()} · ${t('sceneHub.memberCount', { count: group.members.length })}`}
      power={power}
      isPending={isPending}
      isReversible={false}
      isDisabled={!mayAct || isPending}
      onOpen={() => navigation.navigate('UnifiedGroup', { groupId: group.id })}
      onSwitch={(on) => switchGroup(group, on)}
    />
  )
}
