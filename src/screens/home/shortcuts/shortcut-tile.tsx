// One favourite of the home tab, with what its kind knows of its power and of who may switch it.

import { type LightGroupPower, nextLightGroupPower } from '../../../light-protocol'
import { useCorvane } from '../../../state/account'
import { canSwitchControllerGroup, controllerGroupPower, useControllers } from '../../../state/controllers'
import { useStripGroupPower } from '../../../state/devices'
import { groupRunKey, useGroupExecutions, useSceneExecutions } from '../../../state/executions'
import { useMayControl } from '../../../state/garden'
import type { RememberedTile } from '../../../state/home-places'
import { homeShortcutKey } from '../../../state/home-shortcut-favorites'
import { useUnifiedGroups } from '../../../state/unified-groups'
import { GroupIcon } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { sceneIconOption } from '../../scenes'
import { usePressed } from '../../use-turns'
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
  const pressed = usePressed(switches.turns, homeShortcutKey(shortcut))

  return (
    <HomeShortcutCard
      scene
      name={scene.name}
      Icon={sceneIconOption(scene.icon).Icon}
      scale={homeScale}
      pending={pressed !== null || isRunning}
      disabled={!mayControl || pressed !== null || isRunning}
      onOpen={() => navigation.navigate('SceneEditor', { sceneId: scene.id })}
      onAction={() => switches.runScene(scene)}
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
      pressKey={homeShortcutKey(shortcut)}
      runKey={groupRunKey.app(group.id)}
      power={power}
      isPending={isPending}
      mayAct={mayAct}
      switches={switches}
      onOpen={() => navigation.navigate('UnifiedGroup', { groupId: group.id })}
      onSwitch={(on) => switches.groups.appGroup(group, on)}
    />
  )
}

function StripGroupTile({ shortcut, switches }: TileProps<'strip-group'>) {
  const { group } = shortcut
  const navigation = useAppNavigation()
  const power = useStripGroupPower(group.memberIds)
  const mayControl = useMayControl()

  return (
    <GroupTile
      name={group.name}
      pressKey={homeShortcutKey(shortcut)}
      runKey={groupRunKey.strip(group.id)}
      power={power}
      mayAct={mayControl}
      switches={switches}
      onOpen={() => navigation.navigate('LightGroup', { groupId: group.id })}
      onSwitch={(on) => switches.groups.stripGroup(group, on)}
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
      pressKey={homeShortcutKey(shortcut)}
      runKey={groupRunKey.controller(controller.id, group.id)}
      power={controllerGroupPower(controller, group)}
      isPending={isPending}
      mayAct={canSwitchControllerGroup(controller, group, role)}
      switches={switches}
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
  pressKey: string
  /** Of the group's runs, wherever they were started. */
  runKey: string
  power: LightGroupPower
  isPending?: boolean
  mayAct: boolean
  switches: HomeSwitches
  onOpen: () => void
  onSwitch: (on: boolean) => void
}

function GroupTile(props: GroupTileProps) {
  const { name, pressKey, runKey, power, isPending = false, mayAct, switches, onOpen, onSwitch } = props
  const isRunning = useGroupExecutions(({ runningIds }) => runningIds.has(runKey))
  const pressed = usePressed(switches.turns, pressKey)
  const shownPower = pressed ? (pressed.on ? 'on' : 'off') : power
  const next = nextLightGroupPower(shownPower)

  return (
    <HomeShortcutCard
      name={name}
      Icon={GroupIcon}
      scale={homeScale}
      power={shownPower}
      pending={pressed !== null || isPending || isRunning}
      isReversible={pressed !== null || isPending}
      disabled={pressed === null && (!mayAct || next === null)}
      onOpen={onOpen}
      onAction={() => next !== null && onSwitch(next)}
    />
  )
}
