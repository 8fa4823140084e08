// One favourite of the home tab, with what its kind knows of its power and of who may switch it.

import { SHOW_UNIFIED_GROUPS } from '../../../platform/build-flags'
import { useCorvane } from '../../../state/account'
import { canSwitchControllerGroup, controllerGroupPower, useControllers } from '../../../state/controllers'
import { useAreStripsSwitching, useStripGroupPower } from '../../../state/devices'
import { useSceneExecutions } from '../../../state/executions'
import { useMayControl } from '../../../state/garden'
import type { RememberedTile } from '../../../state/home-places'
import { GroupIcon } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { sceneIconOption } from '../../scenes'
import { homeScale } from '../home-scale'
import type { HomeSwitches } from '../use-home-switches'
import { AppGroupTile } from './app-group-tile'
import { GroupTile } from './group-tile'
import type { HomeShortcut } from './home-shortcuts'
import { HomeShortcutCard } from './shortcut-card'

/**
 * Picks the member of the union with that kind, so a tile below can use the fields of its own kind
 * without checking again.
 */
type ShortcutOf<Kind extends HomeShortcut['kind']> = Extract<HomeShortcut, { kind: Kind }>
type TileProps<Kind extends HomeShortcut['kind']> = { shortcut: ShortcutOf<Kind>; switches: HomeSwitches }

/**
 * The kind decides which tile is drawn, and in each case TypeScript narrows the shortcut to what
 * that tile takes. There is no default, so a kind added to HomeShortcut needs its own case here.
 */
export function ShortcutTile({ shortcut, switches }: TileProps<HomeShortcut['kind']>) {
  switch (shortcut.kind) {
    case 'scene':
      return <SceneTile shortcut={shortcut} switches={switches} />
    case 'app-group':
      // With the flag off this is false, which React draws as nothing. AppGroupTile gets no
      // switches, as it brings its own.
      return SHOW_UNIFIED_GROUPS && <AppGroupTile group={shortcut.group} />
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

/**
 * A scene has no power to show, so its card gets none. What can be seen of it is whether it runs.
 */
function SceneTile({ shortcut, switches }: TileProps<'scene'>) {
  const { scene } = shortcut
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  // Looked up by the scene's id in the shared store and not kept in the tile, so it outlasts a
  // tile that is drawn anew. While it runs, the button is disabled as well.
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

/**
 * Power and switching are both worked out from the member strips and not read from the group.
 */
function StripGroupTile({ shortcut, switches }: TileProps<'strip-group'>) {
  const { group } = shortcut
  const navigation = useAppNavigation()
  const power = useStripGroupPower(group.memberIds)
  // Passed on as isPending but left out of isDisabled: together with isReversible this lets a
  // press be taken while the last one is on its way.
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

/**
 * The group is switched and opened through its controller, so the controller goes along with the
 * group's id in each call.
 */
function ControllerGroupTile({ shortcut, switches }: TileProps<'controller-group'>) {
  const { group, controller } = shortcut
  const navigation = useAppNavigation()
  // Without an active yard the role counts as guest, so the check below still gets a role.
  const role = useCorvane(({ activeYard }) => activeYard?.role ?? 'guest')
  // Changes are looked up per controller under a text key: group 7 is "group:7". The switching
  // shows only if it is recorded under exactly the same text.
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
      onSwitch={(on) => switches.lampGroup(controller, group, on)}
    />
  )
}
