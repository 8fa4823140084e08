// Light groups: saved in the cloud, and switched over Bluetooth when all their strips are connected, else through the
// cloud.

import type { CloudLightGroup, CloudLightGroupRun, LightGroupIntent } from '../../../cloud'
import { cloudGroupIntentForAction } from '../../../cloud-control'
import { type Command, executeBluetoothGroupEffect } from '../../../device-control'
import type { DeviceHubOperations, LightGroupMemberResult } from '../../hub'
import type { HubContext, YardVisit } from '../../hub-context'
import { overtake } from '../asked-power'
import { requireCloudFamily } from '../cloud-family'
import { createCloudWriter } from '../cloud-writes'
import { powerAfter } from '../power-after'
import { doAllStripsAnswer, readyLightSession, runOverBluetooth } from './bluetooth-batch'
import { followRun } from './cloud-runs'
import { localCommandsForCloudGroup, localGroupControlResult } from './local-runs'

type Operations = Pick<
  DeviceHubOperations,
  | 'saveLightGroup'
  | 'removeLightGroup'
  | 'executeLightGroupPower'
  | 'executeLightGroupAction'
  | 'executeBluetoothLightGroupEffect'
  | 'getLightGroupStatus'
>

export function createLightGroupOperations(hub: HubContext): Operations {
  const { cloud, inventory, createRequestId } = hub
  const write = createCloudWriter()

  const others = (groupId: string) => inventory.cloudLightGroups().filter(({ id }) => id !== groupId)
  /** What the cloud has just confirmed. Everything else that may have changed comes in its own time. */
  function show(groups: CloudLightGroup[]) {
    inventory.showLightGroups(groups)
    void inventory.showChange()
  }

  const readStatus = hub.inYard(async (visit, groupId: string, runRequestId: string | null) => {
    const { yardId } = visit.scope
    const request = { yardId, groupId, requestId: createRequestId(), runRequestId }
    const run = await visit.after(requireCloudFamily(cloud, 'lightGroups').status(request))
    return run && throughCloud(run)
  })

  return {
    saveLightGroup: hub.changingYard(async (visit, input) => {
      const lightGroups = requireCloudFamily(cloud, 'lightGroups')
      if (input.lightingDefaults !== undefined) throw new Error('group_lighting_settings_unavailable')
      const { yardId, key } = visit.scope
      const { id, areaId, homeVisible, requestId } = input
      const memberIds = input.memberIds.map((memberId) => cloudIdOf(hub, memberId))
      const content = { name: input.name.trim(), areaId, homeVisible, memberIds }

      const stored = inventory.cloudLightGroups().find((group) => group.id === id)
      const expectedRevision = stored?.revision ?? null
      const begin = () => ({
        requestId: requestId ?? createRequestId(),
        recordId: id ?? createRequestId(),
        expectedRevision,
      })
      const saved = await write(
        ['save', key, id, requestId ?? expectedRevision, content],
        begin,
        ({ recordId, ...identity }) =>
          lightGroups.save({ yardId, ...identity, group: { id: recordId, ...content } }),
      )
      visit.confirm()
      show([...others(saved.id), saved])
      return saved.id
    }),

    removeLightGroup: hub.changingYard(async (visit, groupId) => {
      const lightGroups = requireCloudFamily(cloud, 'lightGroups')
      const { revision } = findGroup(hub, groupId)
      const { yardId, key } = visit.scope
      const begin = () => ({
        requestId: createRequestId(),
        recordId: groupId,
        expectedRevision: revision,
      })
      await write(['remove', key, groupId], begin, ({ requestId, expectedRevision }) =>
        lightGroups.remove({ yardId, groupId, requestId, expectedRevision }),
      )
      visit.confirm()
      show(others(groupId))
    }),

    executeLightGroupPower: hub.inYard(async (visit, groupId, on, runRequestId) => {
      const group = findGroup(hub, groupId)
      overtake(hub, [{ targetKind: 'light-group', deviceId: groupId, on }])
      const direct = await tryOverBluetooth(hub, visit, group, {
        action: 'light.power.set',
        parameters: { on },
      })
      if (direct) return direct

      return executeCloudLightGroup(hub, visit, group, { operation: 'setPower', on }, on, runRequestId)
    }),

    executeLightGroupAction: hub.inYard(async (visit, groupId, action, parameters) => {
      const group = findGroup(hub, groupId)
      const command = { action, parameters } as Command
      const direct = await tryOverBluetooth(hub, visit, group, command)
      if (direct) return direct

      const intent = cloudGroupIntentForAction(action, parameters)
      if (!intent) throw new Error('light_cloud_action_unsupported')
      return executeCloudLightGroup(hub, visit, group, intent, powerAfter(command))
    }),

    executeBluetoothLightGroupEffect: hub.changingYard(
      async (visit, groupId, groupRevision, effectId, effectRevision, signal) => {
        const { yardId } = visit.scope
        const request = { groupId, groupRevision, effectId, effectRevision, yardId, signal }
        const { devices, stripCloud } = hub.get()
        return executeBluetoothGroupEffect(request, {
          assertCurrent: visit.confirm,
          getGroup: () =>
            hub.get().lightGroups.find((group) => group.id === groupId && group.yardId === yardId) ?? null,
          getMember(deviceId) {
            const session = readyLightSession(hub, deviceId)
            return session && { ready: true, snapshot: session.snapshot }
          },
          readEffect: stripCloud.getEffect,
          checkHealth: (memberIds) => doAllStripsAnswer(hub, visit, memberIds),
          async execute(commands, guard) {
            const results = await runOverBluetooth(hub, visit, commands, guard)
            return results.map((result) => localGroupControlResult(result, devices))
          },
        })
      },
    ),

    getLightGroupStatus: async (groupId, runRequestId = null) =>
      cloud.isConfigured() ? readStatus(groupId, runRequestId) : null,
  }
}

function findGroup({ inventory }: HubContext, groupId: string): CloudLightGroup {
  const group = inventory.cloudLightGroups().find(({ id }) => id === groupId)
  if (!group) throw new Error('light_group_not_found')
  return group
}

function cloudIdOf({ get }: HubContext, localDeviceId: string): string {
  const cloudDeviceId = get()
    .devices.find(({ id }) => id === localDeviceId)
    ?.cloudDeviceId?.trim()
  if (!cloudDeviceId) throw new Error('cloud_binding_missing')
  return cloudDeviceId
}

/** Null when the group has to go through the cloud. */
async function tryOverBluetooth(
  hub: HubContext,
  visit: YardVisit,
  group: CloudLightGroup,
  command: Command,
): Promise<LightGroupMemberResult[] | null> {
  const { devices } = hub.get()
  const commands = localCommandsForCloudGroup(group, devices, command)
  const deviceIds = commands?.map(({ target }) => target.deviceId) ?? []
  if (!commands || !(await doAllStripsAnswer(hub, visit, deviceIds))) return null
  const results = await runOverBluetooth(hub, visit, commands)
  return results.map((result) => localGroupControlResult(result, devices))
}

async function executeCloudLightGroup(
  hub: HubContext,
  visit: YardVisit,
  { id: groupId, revision }: CloudLightGroup,
  intent: LightGroupIntent,
  /** Null when their power stays as it was. */
  on: boolean | null,
  runRequestId = hub.createRequestId(),
): Promise<LightGroupMemberResult[]> {
  const lightGroups = requireCloudFamily(hub.cloud, 'lightGroups')
  const group = { yardId: visit.scope.yardId, groupId }
  const request = { ...group, requestId: runRequestId, expectedRevision: revision, intent }
  const run = await followRun(hub, visit, lightGroups.control(request), () =>
    lightGroups.status({ ...group, requestId: hub.createRequestId(), runRequestId }),
  )
  if (on !== null) {
    const switched = run.items.map(({ deviceId, status }) => ({ deviceId, status, on }))
    await hub.cloudPower.readBackRun(visit, switched)
  }
  return throughCloud(run)
}

const throughCloud = ({ items, expired }: CloudLightGroupRun): LightGroupMemberResult[] =>
  items.map((item) => ({ ...item, route: 'cloud', ...(expired && { isExpired: true }) }))
