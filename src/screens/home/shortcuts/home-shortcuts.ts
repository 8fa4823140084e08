// The tiles of the home tab: which scenes and groups stand there, and in which order.

import type { CloudScene } from '../../../cloud'
import type { ControllerGroup, MultiChannelController } from '../../../cloud-control'
import type { DeviceHub, YardLightGroup } from '../../../device-hub'
import type { WorkspaceAccount } from '../../../state/active-workspace'
import { stripGroupsOf } from '../../../state/devices'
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
