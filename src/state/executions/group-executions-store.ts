import { createStore, type StoreApi } from 'zustand'
import { userErrorMessage } from '../../cloud'
import type { MultiChannelController } from '../../cloud-control'
import type { CommandReceipt, CommandStatus } from '../../device-control'
import { type CloudRunItemStatus, GardenError } from '../../domain'
import { tx } from '../../i18n'
import type { Readable, WorkspaceAccount } from '../active-workspace'
import type { ControllersState } from '../controllers'
import type { AppLightGroupRun, UnifiedGroupsState } from '../unified-groups'
import { type GroupExecutionsState, groupRunKey } from './contract'
import {
  appGroupResult,
  controllerGroupReadback,
  controllerGroupResult,
  type GroupRunResult,
  groupExecutionIssues,
  groupExecutionSucceeded,
  stripGroupResult,
} from './group-run-result'
import { RunTracker } from './run-tracker'
import { trackedValues } from './tracked-values'

export type GroupExecutionsDependencies = {
  account: Readable<WorkspaceAccount>
  devices: Readable<{
    executeLightGroupPower(
      groupId: string,
      on: boolean,
    ): Promise<readonly { deviceId: string; name: string; status: CloudRunItemStatus }[]>
  }>
  unifiedGroups: Readable<Pick<UnifiedGroupsState, 'control' | 'refreshRun'>>
  controllers: Readable<Pick<ControllersState, 'find' | 'refreshDetail' | 'setGroup'>>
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
    isComplete: groupExecutionSucceeded,
    messageOf: (failure) => userErrorMessage(failure, tx('home.groupFailed')),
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

    strip: ({ id: groupId, name, yardId }, on) =>
      tracker.run({
        key: groupRunKey.strip(groupId),
        yardId,
        subject: { name, on },
        send: async () => ({
          outcome: stripGroupResult(await devices.getState().executeLightGroupPower(groupId, on)),
        }),
      }),

    app: ({ id: groupId, name, yardId }, on) =>
      tracker.run({
        key: groupRunKey.app(groupId),
        yardId,
        subject: { name, on },
        async send() {
          const isItsRun = (run: AppLightGroupRun) => run.yardId === yardId && run.groupId === groupId
          const { control, refreshRun } = unifiedGroups.getState()
          const run = await control(groupId, on)
          if (!isItsRun(run)) throw new GardenError('group_result_scope_mismatch')
          return {
            outcome: appGroupResult(run),
            async readBack() {
              const latest = await refreshRun(groupId)
              const isSameRun = latest && isItsRun(latest) && latest.requestId === run.requestId
              return isSameRun ? appGroupResult(latest) : null
            },
          }
        },
      }),

    async controller(controller, group, on) {
      const yardId = account.getState().activeYard?.id
      if (yardId === undefined) throw new GardenError('forbidden')
      return tracker.run({
        key: groupRunKey.controller(controller.id, group.id),
        yardId,
        subject: { name: group.name, on },
        async send() {
          const receipt = await controllers.getState().setGroup(controller.id, group.id, on)
          if (receipt.errorCode === 'unauthenticated') throw new GardenError(receipt.errorCode)
          return {
            outcome: controllerGroupResult(controller, group, receipt),
            async readBack() {
              const status = await readControllerStatus(yardId, controller.id, group.id, receipt)
              return status && controllerGroupResult(controller, group, { status })
            },
          }
        },
      })
    },
  }))

  /** The controller's operations tell how a command went on; its lighting history knows nothing of power. */
  async function readControllerStatus(
    yardId: string,
    controllerId: string,
    groupId: string,
    receipt: CommandReceipt,
  ): Promise<CommandStatus | null> {
    const readKnown = () => {
      const operations = controllers.getState().find(controllerId)?.operations ?? []
      const ofGroup = operations.filter(
        ({ yardId: yard, target }) =>
          yard === yardId && target.kind === 'group' && target.groupId === groupId,
      )
      return statusOf(receipt, ofGroup)
    }

    const known = readKnown()
    if (known === 'confirmed' || known === 'failed') return known
    await controllers.getState().refreshDetail(controllerId)
    return readKnown()
  }

  return Object.assign(store, { start: () => tracker.start(() => store.setState(values())) })
}

/** Null unless all operations of the command are known. */
function statusOf(
  { operationId, result }: CommandReceipt,
  operations: NonNullable<MultiChannelController['operations']>,
): CommandStatus | null {
  // Without an answer only the request's id is known, which the command's operation carries too.
  const isIt = (id: string) => (operation: (typeof operations)[number]) =>
    operation.operationId === id || operation.requestId === id
  const ids = Array.isArray(result?.operationIds)
    ? result.operationIds.filter((id) => typeof id === 'string')
    : [operationId]
  const found = ids.flatMap((id) => operations.find(isIt(id)) ?? [])
  if (found.length === 0 || found.length < ids.length) return null

  const statuses = found.map(controllerGroupReadback)
  const worstFirst = ['failed', 'ambiguous', 'accepted'] as const
  return worstFirst.find((status) => statuses.includes(status)) ?? 'confirmed'
}
