import { createStore, type StoreApi } from 'zustand'
import { createRequestId, failureMessage } from '../../cloud'
import type { CommandStatus } from '../../device-control'
import type { LightGroupMemberResult } from '../../device-hub'
import { GardenError } from '../../domain'
import { tx } from '../../i18n'
import { wait } from '../../platform/wait'
import type { Readable, WorkspaceAccount } from '../active-workspace'
import type { AppLightGroupRun, UnifiedGroupsState } from '../unified-groups'
import { type GroupExecutionsState, groupRunKey } from './contract'
import { heedDevices, listenToStrips, type StripNews } from './device-news'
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
  wait?: (ms: number) => Promise<void>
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
  wait: pause = wait,
}: GroupExecutionsDependencies): GroupExecutionsStore {
  const tracker = new RunTracker<{ name: string; on: boolean }, GroupRunResult>({
    account,
    busyCode: 'group_mutation_in_progress',
    deviceOf: ({ id }) => id,
    messageOf: (failure) => failureMessage(failure, tx('home.groupFailed')),
  })
  const values = trackedValues(
    tracker,
    ({ key, subject, version, outcome, message }) => ({
      key,
      ...subject,
      version,
      result: outcome,
      ...(message !== null && { message }),
    }),
    groupExecutionIssues,
  )

  const store = createStore<GroupExecutionsState>()(() => ({
    ...values(),
    refresh: () => tracker.refresh(),

    async strip({ id: groupId, name, yardId }, on) {
      const requestId = createRequestId()
      const isPowerAsAsked = listenToStrips(devices)
      let isInCloud = true
      return tracker.run({
        key: groupRunKey.strip(groupId),
        yardId,
        subject: { name, on },
        async send() {
          const members = await devices.getState().executeLightGroupPower(groupId, on, requestId)
          isInCloud = members.every(({ route }) => route === 'cloud')
          return stripGroupResult(members)
        },
        async ask() {
          if (!isInCloud) throw new Error('group_result_unavailable')
          const members = await devices.getState().getLightGroupStatus(groupId, requestId)
          return members && stripGroupResult(members)
        },
        hasObeyed: ({ id }) => isPowerAsAsked(id.replace('device:', ''), on),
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
          const isOther = run && requestId !== null && checked(run).requestId !== requestId
          if (isOther) throw new Error('group_result_unavailable')
          return run && appGroupResult(run)
        },
        hasObeyed: () => false,
      })
    },

    async controller(controller, group, on) {
      const yardId = account.getState().activeYard?.id
      if (yardId === undefined) throw new GardenError('forbidden')
      const command = lampGroupCommand({ controllers, pause }, yardId, controller.id, group.id, on)
      const resultOf = (status: CommandStatus) => controllerGroupResult(controller, group, { status })
      return tracker.run({
        key: groupRunKey.controller(controller.id, group.id),
        yardId,
        subject: { name: group.name, on },
        send: async () => resultOf(await command.send()),
        async ask() {
          const status = await command.ask()
          return status && resultOf(status)
        },
        hasObeyed: command.hasObeyed,
      })
    },
  }))

  return Object.assign(store, {
    start() {
      const ends = [
        tracker.start(() => store.setState(values())),
        heedDevices(tracker, devices),
        controllers.subscribe(() => tracker.heed()),
      ]
      return () => {
        for (const end of ends) end()
      }
    },
  })
}
