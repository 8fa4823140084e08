/*
 * Switches light groups of three kinds, and keeps what is open of their runs as issues. Each
 * action gives one shared `RunTracker` the same callbacks: `send` brings the first result, `ask`
 * reads it back later, `statusOf` judges a single item by what is known now, and `isDeleted` tells
 * whether the group is gone. The tracker's records become the store's values through
 * `groupExecutionIssues`. Later changes reach the store only after `start`, which also has the
 * tracker heed news of devices and controllers.
 */
import { createStore, type StoreApi } from 'zustand'
import { createRequestId, failureMessage } from '../../cloud'
import { type CommandStatus, can } from '../../device-control'
import type { LightGroupMemberResult } from '../../device-hub'
import { GardenError } from '../../domain'
import { tx } from '../../i18n'
import type { Readable, WorkspaceAccount } from '../active-workspace'
import { silentStrips } from '../silent-strip'
import type { AppLightGroupRun, UnifiedGroupsState } from '../unified-groups'
import { type GroupExecutionsState, groupRunKey } from './contract'
import { listenToStrips, type StripNews, watchDeletion } from './device-news'
import {
  appGroupResult,
  controllerGroupResult,
  type GroupRunResult,
  groupExecutionIssues,
  stripGroupResult,
} from './group-run-result'
import { type LampControllers, lampGroupCommand } from './lamp-group-command'
import { RunTracker } from './run-tracker'
import { trackedValues } from './tracked-values'

export type GroupExecutionsDependencies = {
  account: Readable<WorkspaceAccount>
  devices: Readable<
    StripNews & {
      lightGroups: readonly { id: string }[]
      executeLightGroupPower(
        groupId: string,
        on: boolean,
        runRequestId: string,
      ): Promise<readonly LightGroupMemberResult[]>
      getLightGroupStatus(
        groupId: string,
        runRequestId: string,
      ): Promise<readonly LightGroupMemberResult[] | null>
    }
  >
  unifiedGroups: Readable<Pick<UnifiedGroupsState, 'control' | 'refreshRun'>>
  controllers: LampControllers
}

export type GroupExecutionsStore = StoreApi<GroupExecutionsState> & {
  /** Follows the account from here on. Gives the function that ends it. */
  start(): () => void
}

export function createGroupExecutionsStore({
  account,
  devices,
  unifiedGroups,
  controllers,
}: GroupExecutionsDependencies): GroupExecutionsStore {
  const tracker = new RunTracker<{ name: string; on: boolean }, GroupRunResult>({
    account,
    busyCode: 'group_mutation_in_progress',
    // An item's id, such as `device:strip-0`, names the strip and not the run, so it's the same in
    // whichever group the strip turns up.
    deviceOf: ({ id }) => id,
    messageOf: (failure) => silentStrips(failure)?.message ?? failureMessage(failure, tx('home.groupFailed')),
  })
  // The message is left out when null, because `recordIssues` copies whatever isn't undefined into
  // the issue.
  const values = trackedValues(
    tracker,
    ({ key, subject, version, outcome, message, isUnknown }) => ({
      key,
      ...subject,
      version,
      result: outcome,
      isUnknown,
      ...(message !== null && { message }),
    }),
    groupExecutionIssues,
  )

  const store = createStore<GroupExecutionsState>()(() => ({
    ...values(),
    refresh: () => tracker.refresh(),

    async strip({ id: groupId, name, yardId }, on, { takesOver } = { takesOver: false }) {
      // Made before anything is sent, so that `ask` can look for this very run even if the answer
      // to `send` got lost.
      const requestId = createRequestId()
      // Has to come before the command goes out. It remembers the reports of this moment, and only
      // later ones count as the strips' answer.
      const stripStatus = listenToStrips(devices)
      // Holds until `send` says otherwise, so a run whose answer never came is still looked up in
      // the cloud.
      let isInCloud = true
      return tracker.run({
        key: groupRunKey.strip(groupId),
        yardId,
        takesOver,
        subject: { name, on },
        async send() {
          const members = await devices.getState().executeLightGroupPower(groupId, on, requestId)
          // Strips that were switched one by one have no run there.
          isInCloud = members.every(({ runRequestId }) => runRequestId !== undefined)
          return stripGroupResult(members)
        },
        async ask() {
          if (!isInCloud) throw new Error('group_result_unavailable')
          const members = await devices.getState().getLightGroupStatus(groupId, requestId)
          // Null goes on to the tracker as it is and isn't turned into an empty result, which
          // would read as a group that told nothing of its members.
          return members && stripGroupResult(members)
        },
        // `device:strip-0` becomes `strip-0` again, the id that the hub's reports go by.
        // `isInCloud` is read at each call, as `send` may have changed it since.
        statusOf: ({ id, status }) =>
          stripStatus({ cloudDeviceId: id.replace('device:', ''), on, status, isInCloud }),
        isDeleted: watchDeletion(() => devices.getState().lightGroups, groupId),
      })
    },

    async app({ id: groupId, name, yardId }, on) {
      const checked = (run: AppLightGroupRun) => {
        if (run.yardId === yardId && run.groupId === groupId) return run
        throw new GardenError('group_result_scope_mismatch')
      }
      let requestId: string | null = null
      return tracker.run({
        key: groupRunKey.app(groupId),
        yardId,
        subject: { name, on },
        async send() {
          const run = checked(await unifiedGroups.getState().control(groupId, on))
          requestId = run.requestId
          return appGroupResult(run)
        },
        async ask() {
          const run = await unifiedGroups.getState().refreshRun(groupId)
          // As long as `send` hasn't answered, `requestId` is null and whatever run the group has
          // is taken for this one. From then on a run with another id counts as no answer.
          const isOther = run && requestId !== null && checked(run).requestId !== requestId
          if (isOther) throw new Error('group_result_unavailable')
          return run && appGroupResult(run)
        },
        statusOf: ({ status }) => status,
        isDeleted: () => false,
      })
    },

    // The role is checked here, because the command goes out before the tracker hears of it.
    async controller(controller, group, on) {
      const { activeYard } = account.getState()
      if (!activeYard || !can(activeYard.role, 'device.control')) throw new GardenError('forbidden')
      const command = lampGroupCommand(controllers, controller, group, on)
      const resultOf = (status: CommandStatus) => controllerGroupResult(controller, group, { status })
      // A later press may overtake it, so there's a run only once it has ended.
      const result = resultOf(await command.send())
      return tracker.run({
        key: groupRunKey.controller(controller.id, group.id),
        yardId: activeYard.id,
        subject: { name: group.name, on },
        send: async () => result,
        ask: async () => resultOf(await command.ask()),
        // The order matters: a dissolved group gives null even if its lamps were on, and lamps
        // that have obeyed outweigh a failure told earlier.
        statusOf: ({ status }) => (command.isDissolved() ? null : command.hasObeyed() ? 'executed' : status),
        isDeleted: command.isDissolved,
      })
    },
  }))

  return Object.assign(store, {
    start() {
      const ends = [
        tracker.start(() => store.setState(values())),
        devices.subscribe(() => tracker.heed()),
        controllers.subscribe(() => tracker.heed()),
      ]
      // Ends all three subscriptions, so nothing writes to the store afterwards.
      return () => {
        for (const end of ends) end()
      }
    },
  })
}
