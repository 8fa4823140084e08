// One favourite of the home tab, with what its kind knows of its power and of who may switch it.

import { type LightGroupPower, nextLightGroupPower } from '../../../light-protocol'
import { useCorvane } from '../../../state/account'
import { canSwitchControllerGroup, controllerGroupPower, useControllers } from '../../../state/controllers'
import { useAreStripsSwitching, useStripGroupPower } from '../../../state/devices'
import { useSceneExecutions } from '../../../state/executions'
import { useMayControl } from '../../../state/garden'
import type { RememberedTile } from '../../../state/home-places'
import { useUnifiedGroups } from '../../../state/unified-groups'
import { GroupIcon } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { sceneIconOption } from '../../scenes'
import { homeScale } from '../home-scale'
import type { HomeSwitches } from '../use-home-switches'
import type { HomeShortcut } from './home-shortcuts'
import { HomeShortcutCard } from './shortcut-card'

type ShortcutOf<Kind extends HomeShortcut['kind']> = Extract<HomeShortcut, { kind: Kind }>
type TileProps<Kind extends HomeShortcut['kind']> = { shortcut: ShortcutOf<Kind>; switches: HomeSwitches }

export function ShortcutTile({ shortcut, switches }: TileProps<HomeShortcut['kind']>) {
  switch (shortcut.kind) {
    case 'scene':
      return <SceneTile shortcut={shortcut} switches={switches} />
    case 'app-group':
      return <AppGroupTile shortcut={shortcut} switches={switches} />
    case 'strip-group':
      return <StripGroupTile shortcut={shortcut} switches={switches} />
    case 'controller-group':
      return <ControllerGroupTile shortcut={shortcut} switches={switches} />
  }
}

/** As large as it's going to be, and at rest until the favourite is read. */
export const UnreadTile = ({ tile: { name, icon } }: { tile: RememberedTile }) => (
  <HomeShortcutCard
    scene={icon !== null}
    name={name}
    Icon={icon === null ? GroupIcon : sceneIconOption(icon).Icon}
    scale={homeScale}
    disabled
  />
)

function SceneTile({ shortcut, switches }: TileProps<'scene'>) {
  const { scene } = shortcut
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  const isRunning = useSceneExecutions(({ runningIds }) => runningIds.has(scene.id))

  return (
    <HomeShortcutCard
      scene
      name={scene.name}
      Icon={sceneIconOption(scene.icon).Icon}
      scale={homeScale}
      pending={isRunning}
      disabled={!mayControl || isRunning}
      onOpen={() => navigation.navigate('SceneEditor', { sceneId: scene.id })}
      onAction={() => switches.lights.scene(scene)}
    />
  )
}

function AppGroupTile({ shortcut, switches }: TileProps<'app-group'>) {
  const { group } = shortcut
  const navigation = useAppNavigation()
  const power = useUnifiedGroups((groups) => groups.power(group.id))
  const next = nextLightGroupPower(power)
  const mayAct = useUnifiedGroups((groups) => next !== null && groups.canControl(group.id, next))
  const isPending = useUnifiedGroups(({ pendingIds }) => pendingIds.has(group.id))

  return (
    <GroupTile
      name={group.name}
      power={power}
      isPending={isPending}
      isReversible={false}
      isDisabled={!mayAct || isPending}
      onOpen={() => navigation.navigate('UnifiedGroup', { groupId: group.id })}
      onSwitch={(on) => switches.groups.appGroup(group, on)}
    />
  )
}

function StripGroupTile({ shortcut, switches }: TileProps<'strip-group'>) {
  const { group } = shortcut
  const navigation = useAppNavigation()
  const power = useStripGroupPower(group.memberIds)
  const isSwitching = useAreStripsSwitching(group.memberIds)
  const mayControl = useMayControl()

  return (
    <GroupTile
      name={group.name}
      power={power}
      isPending={isSwitching}
      isReversible
      isDisabled={!mayControl}
      onOpen={() => navigation.navigate('LightGroup', { groupId: group.id })}
      onSwitch={(on) => switches.lights.group(group, on)}
    />
  )
}

function ControllerGroupTile({ shortcut, switches }: TileProps<'controller-group'>) {
  const { group, controller } = shortcut
  const navigation = useAppNavigation()
  const role = useCorvane(({ activeYard }) => activeYard?.role ?? 'guest')
  const isPending = useControllers((controllers) =>
    controllers.isMutating(controller.id, `group:${group.id}`),
  )

  return (
    <GroupTile
      name={group.name}
      power={controllerGroupPower(controller, group)}
      isPending={isPending}
      isReversible
      isDisabled={!canSwitchControllerGroup(controller, group, role)}
      onOpen={() =>
        navigation.navigate('MultiChannelLightLamp', {
          deviceId: controller.id,
          targetKind: 'group',
          targetId: group.id,
        })
      }
      onSwitch={(on) => switches.groups.controllerGroup(controller, group, on)}
    />
  )
}

type GroupTileProps = {
  name: string
  power: LightGroupPower
  isPending: boolean
  /** Takes a press also while the last one is on its way. */
  isReversible: boolean
  isDisabled: boolean
  onOpen: () => void
  onSwitch: (on: boolean) => void
}

function GroupTile({ name, power, isPending, isReversible, isDisabled, onOpen, onSwitch }: GroupTileProps) {
  const next = nextLightGroupPower(power)
  return (
    <HomeShortcutCard
      name={name}
      Icon={GroupIcon}
      scale={homeScale}
      power={power}
      pending={isPending}
      isReversible={isReversible}
      disabled={isDisabled || next === null}
      onOpen={onOpen}
      onAction={() => next !== null && onSwitch(next)}
    />
  )
}
