// The tiles of the home tab: which scenes and groups stand there, and in which order.

import type { CloudScene } from '../../../cloud'
import type { ControllerGroup, MultiChannelController } from '../../../cloud-control'
import type { DeviceHub, YardLightGroup } from '../../../device-hub'
import type { WorkspaceAccount } from '../../../state/active-workspace'
import { stripGroupsOf } from '../../../state/devices'
import type { RememberedTile } from '../../../state/home-places'
import { homeShortcutKey } from '../../../state/home-shortcut-favorites'
import type { AppLightGroup } from '../../../state/unified-groups'

export type HomeShortcut =
  | { kind: 'app-group'; id: string; group: AppLightGroup }
  | { kind: 'strip-group'; id: string; group: YardLightGroup }
  | {
      kind: 'controller-group'
      id: string
      controllerId: string
      group: ControllerGroup
      controller: MultiChannelController
    }
  | { kind: 'scene'; id: string; scene: CloudScene }

type HomeShortcutSources = {
  account: WorkspaceAccount
  appGroups: readonly AppLightGroup[]
  lightGroups: DeviceHub['lightGroups']
  controllers: readonly MultiChannelController[]
  scenes: DeviceHub['cloudScenes']
}

export function homeShortcuts(sources: HomeShortcutSources): HomeShortcut[] {
  const { account, appGroups, controllers, scenes } = sources
  return [
    ...appGroups.map((group) => ({ kind: 'app-group', id: group.id, group }) as const),
    ...stripGroupsOf(account, sources.lightGroups).map(
      (group) => ({ kind: 'strip-group', id: group.id, group }) as const,
    ),
    ...controllers.flatMap((controller) =>
      controller.groups.map(
        (group) =>
          ({
            kind: 'controller-group',
            id: group.id,
            controllerId: controller.id,
            group,
            controller,
          }) as const,
      ),
    ),
    ...scenes
      .filter(({ yardId }) => yardId === account.activeYard?.id)
      .map((scene) => ({ kind: 'scene', id: scene.id, scene }) as const),
  ]
}

export const rememberedTile = (shortcut: HomeShortcut): RememberedTile => ({
  key: homeShortcutKey(shortcut),
  ...(shortcut.kind === 'scene'
    ? { name: shortcut.scene.name, icon: shortcut.scene.icon }
    : { name: shortcut.group.name, icon: null }),
})

/** Whether it stands on the home tab until somebody decides otherwise. */
export const isFavoriteByDefault = (shortcut: HomeShortcut): boolean =>
  shortcut.kind === 'app-group' || shortcut.kind === 'strip-group' ? shortcut.group.homeVisible : true

const ofEachKindFirst = 2

/** Four tiles fill a page, so the first one shows two groups and two scenes where there are as many. */
export function selectHomeShortcuts<Shortcut extends Pick<HomeShortcut, 'kind'>>(
  shortcuts: readonly Shortcut[],
): Shortcut[] {
  const isScene = ({ kind }: Shortcut) => kind === 'scene'
  const first = [
    ...shortcuts.filter((shortcut) => !isScene(shortcut)).slice(0, ofEachKindFirst),
    ...shortcuts.filter(isScene).slice(0, ofEachKindFirst),
  ]
  return [...first, ...shortcuts.filter((shortcut) => !first.includes(shortcut))]
}

/** A favourite that isn't read yet is drawn from what the phone remembers. */
export type HomeTile = { key: string } & (
  | { shortcut: HomeShortcut }
  | { shortcut: null; remembered: RememberedTile }
)

export function tilesInOrder(
  order: readonly string[],
  favorites: readonly HomeShortcut[],
  unread: readonly RememberedTile[],
): HomeTile[] {
  const tiles = new Map<string, HomeTile>()
  for (const remembered of unread)
    tiles.set(remembered.key, { key: remembered.key, shortcut: null, remembered })
  for (const shortcut of favorites) {
    const key = homeShortcutKey(shortcut)
    tiles.set(key, { key, shortcut })
  }
  return order.flatMap((key) => tiles.get(key) ?? [])
}

/** Without those whose like has been read: they would have come along. */
export function unreadTiles(
  remembered: readonly RememberedTile[],
  read: readonly HomeShortcut[],
): RememberedTile[] {
  const sources = new Set(read.map((shortcut) => sourceOf(homeShortcutKey(shortcut))))
  return remembered.filter(({ key }) => !sources.has(sourceOf(key)))
}

/** All but the last part of the key: what is read in one go, such as all scenes, or the groups of one controller. */
const sourceOf = (key: string) => key.slice(0, key.lastIndexOf(','))
