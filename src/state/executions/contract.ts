// What the app offers about the runs of scenes and light groups that were started on this phone.

import type { CloudLightGroup, CloudScene, CloudSceneRun } from '../../cloud'
import type { MultiChannelController } from '../../cloud-control'
import type { AppLightGroup } from '../unified-groups'
import type { ExecutionUpdatesSource } from './execution-issue'
import type { GroupRunResult } from './group-run-result'
import type { SceneRunRecord } from './scene-issues'

export type SceneExecutionsState = ExecutionUpdatesSource & {
  /** The runs that didn't fully succeed, at most one for each scene. */
  records: readonly SceneRunRecord[]
  runningIds: ReadonlySet<string>
  execute(scene: Pick<CloudScene, 'id' | 'name' | 'yardId'>): Promise<CloudSceneRun>
}

export type GroupExecutionsState = ExecutionUpdatesSource & {
  /** The keys of the runs under way: see `groupRunKey`. */
  runningIds: ReadonlySet<string>
  /** Switches a group of light strips. One under way refuses another, unless that takes over from it. */
  strip(
    group: Pick<CloudLightGroup, 'id' | 'name' | 'yardId'>,
    on: boolean,
    options?: { takesOver: boolean },
  ): Promise<GroupRunResult>
  /** Switches a group of lamps that may hang on several controllers. */
  app(group: Pick<AppLightGroup, 'id' | 'name' | 'yardId'>, on: boolean): Promise<GroupRunResult>
  /** Switches a lamp group of one controller. */
  controller(
    controller: Pick<MultiChannelController, 'id'>,
    group: { id: string; name: string },
    on: boolean,
  ): Promise<GroupRunResult>
}

export const groupRunKey = {
  strip: (groupId: string) => `strip:${groupId}`,
  app: (groupId: string) => `app:${groupId}`,
  controller: (controllerId: string, groupId: string) => `controller:${controllerId}:${groupId}`,
}
