// Light groups: saved in the cloud, and switched strip by strip where that is quicker or the only way, else through the
// cloud.

import {
  type CloudLightGroup,
  type CloudLightGroupRun,
  isRefused,
  type LightGroupIntent,
} from '../../../cloud'
import { cloudGroupIntentForAction } from '../../../cloud-control'
import {
  type Command,
  executeBluetoothGroupEffect,
  type ScopeCheck,
  type StripAction,
} from '../../../device-control'
import { stripCloudEffectIssue, withDarkRest } from '../../../domain'
import type { DeviceHubOperations, LightGroupMemberResult, StripOrder } from '../../hub'
import type { HubContext, YardVisit } from '../../hub-context'
import { requireCloudFamily } from '../cloud-family'
import { createCloudWriter, isListed } from '../cloud-writes'
import { doAllStripsAnswer, readyLightSession, runOverBluetooth } from './bluetooth-batch'
import { runNewest } from './cloud-runs'
import { localCommandsForCloudGroup, localGroupControlResult } from './local-runs'
import { pressStrips, type Receipts } from './press-strips'

/**
 * Picked from the hub's interface, so the functions below take the types of their parameters from
 * there.
 */
type Operations = Pick<
  DeviceHubOperations,
  | 'saveLightGroup'
  | 'removeLightGroup'
  | 'executeLightGroupPower'
  | 'executeLightGroupAction'
  | 'executeLightGroupOrders'
  | 'executeBluetoothLightGroupEffect'
  | 'getLightGroupStatus'
>

export function createLightGroupOperations(hub: HubContext): Operations {
  const { cloud, inventory, createRequestId } = hub
  // One writer for all calls, not one for each: a second try can only be recognised by a writer
  // that has seen the first.
  const write = createCloudWriter()

  // Read from the inventory when it's called, so after a wait it contains what has changed in the
  // meantime.
  const others = (groupId: string) => inventory.cloudLightGroups().filter(({ id }) => id !== groupId)
  /** What the cloud has just confirmed. Everything else that may have changed comes in its own time. */
  function show(groups: CloudLightGroup[]) {
    inventory.showLightGroups(groups)
    // Not awaited, so a saved group is reported as saved without waiting for the rest.
    void inventory.showChange()
  }

  const readStatus = hub.inYard(async (visit, groupId: string, runRequestId: string | null) => {
    const { yardId } = visit.scope
    const request = { yardId, groupId, requestId: createRequestId(), runRequestId }
    // A change of yard ends this wait. Null, when the cloud has no run to tell of, is passed on as
    // it is.
    const run = await visit.after(requireCloudFamily(cloud, 'lightGroups').status(request))
    return run && throughCloud(run)
  })

  return {
    saveLightGroup: hub.changingYard(async (visit, input) => {
      const lightGroups = requireCloudFamily(cloud, 'lightGroups')
      // Null is refused like a value; only leaving it out is accepted.
      if (input.lightingDefaults !== undefined) throw new Error('group_lighting_settings_unavailable')
      const { yardId, key } = visit.scope
      const { id, areaId, homeVisible, requestId } = input
      // The cloud knows strips by its own ids. One member without such an id refuses the whole
      // group before anything is sent.
      const memberIds = input.memberIds.map((memberId) => cloudIdOf(hub, memberId))
      const content = { name: input.name.trim(), areaId, homeVisible, memberIds }

      const stored = inventory.cloudLightGroups().find((group) => group.id === id)
      // Null stands for a new group, and also for an id that this phone hasn't listed.
      const expectedRevision = stored?.revision ?? null
      // A new group gets its id here and not from the cloud, so a repeated write can name the same
      // record.
      const begin = () => ({
        requestId: requestId ?? createRequestId(),
        recordId: id ?? createRequestId(),
        expectedRevision,
      })
      // The key tells a second try from a new wish. Same content at the same revision is the same
      // write; once somebody else has raised the revision from 2 to 3, it's another. A request id
      // from the caller takes the place of the revision.
      const saved = await write(
        ['save', key, id, requestId ?? expectedRevision, content],
        begin,
        ({ recordId, ...identity }) =>
          lightGroups.save({ yardId, ...identity, group: { id: recordId, ...content } }),
        async (group) => isListed(group, await lightGroups.list({ yardId, requestId: createRequestId() })),
      )
      // Asked after the wait and before anything is shown, or a group could turn up in a yard that
      // has been entered since.
      visit.confirm()
      show([...others(saved.id), saved])
      return saved.id
    }),

    removeLightGroup: hub.changingYard(async (visit, groupId) => {
      const lightGroups = requireCloudFamily(cloud, 'lightGroups')
      // The revision goes along as the expected one, so the request speaks of the group as this
      // phone last read it. An unknown group fails before anything is sent.
      const { revision } = findGroup(hub, groupId)
      const { yardId, key } = visit.scope
      const begin = () => ({
        requestId: createRequestId(),
        recordId: groupId,
        expectedRevision: revision,
      })
      await write(['remove', key, groupId, revision], begin, ({ requestId, expectedRevision }) =>
        lightGroups.remove({ yardId, groupId, requestId, expectedRevision }),
      )
      visit.confirm()
      show(others(groupId))
    }),

    executeLightGroupPower: hub.inYard((visit, groupId, on, runRequestId) =>
      control(hub, visit, findGroup(hub, groupId), [['light.power.set', { on }]], runRequestId),
    ),

    executeLightGroupAction: hub.inYard((visit, groupId, ...order) =>
      control(hub, visit, findGroup(hub, groupId), [order as StripOrder]),
    ),

    executeLightGroupOrders: hub.inYard((visit, groupId, orders) =>
      control(hub, visit, findGroup(hub, groupId), orders),
    ),

    executeBluetoothLightGroupEffect: hub.changingYard(
      async (visit, groupId, groupRevision, effectId, effectRevision, signal) => {
        const { yardId } = visit.scope
        const request = { groupId, groupRevision, effectId, effectRevision, yardId, signal }
        // Looked up anew at each call, not kept: a group that is changed or leaves the yard while
        // the effect is prepared has to be noticed.
        const getGroup = () =>
          hub.get().lightGroups.find((group) => group.id === groupId && group.yardId === yardId) ?? null
        const { devices, stripCloud, ask } = hub.get()
        // An effect decides both whether the strips are on and how they look, so it claims both
        // for all members. For an unknown group its own id stands in.
        return ask(getGroup()?.memberIds ?? [groupId], { on: true, look: true }, (wish) =>
          executeBluetoothGroupEffect(request, {
            // Two things can overtake it: a change of yard, and a later wish for the same strips.
            assertCurrent() {
              visit.confirm()
              wish.confirm()
            },
            getGroup,
            getMember(deviceId) {
              const session = readyLightSession(hub, deviceId)
              return session && { ready: true, snapshot: session.snapshot }
            },
            async readEffect(id, signal) {
              // Without a network the strips nearby play it as this phone knows it.
              const effect = await stripCloud.getEffect(id, signal).catch((failure) => {
                // The cached copy serves only where the cloud couldn't be asked. A refusal is an
                // answer and isn't overruled by it; without a copy the first failure is thrown.
                const known = stripCloud.getCachedEffects()?.find((cached) => cached.id === id)
                if (!known || isRefused(failure)) throw failure
                return known
              })
              // What this app can't play is refused as it is.
              return stripCloudEffectIssue(effect)
                ? effect
                : { ...effect, content: withDarkRest(effect.content) }
            },
            checkHealth: (memberIds) => doAllStripsAnswer(hub, visit, memberIds),
            // The receipts are put into the words of the cloud, so callers read one kind of result
            // for both ways.
            async execute(commands, guard) {
              const results = await runOverBluetooth(hub, visit, commands, guard)
              return results.map((result) => localGroupControlResult(result, devices))
            },
          }),
        )
      },
    ),

    // Without a configured cloud the answer is null at once, rather than an error from
    // `requireCloudFamily`.
    getLightGroupStatus: async (groupId, runRequestId = null) =>
      cloud.isConfigured() ? readStatus(groupId, runRequestId) : null,
  }
}

function findGroup({ inventory }: HubContext, groupId: string): CloudLightGroup {
  // These are the groups as the cloud tells them, with cloud ids as members. Those in
  // `hub.get().lightGroups` list the ids that the phone uses.
  const group = inventory.cloudLightGroups().find(({ id }) => id === groupId)
  if (!group) throw new Error('light_group_not_found')
  return group
}

function cloudIdOf({ get }: HubContext, localDeviceId: string): string {
  const cloudDeviceId = get()
    .devices.find(({ id }) => id === localDeviceId)
    ?.cloudDeviceId?.trim()
  // Covers a strip that the phone doesn't know as well as one whose cloud id is missing or blank.
  if (!cloudDeviceId) throw new Error('cloud_binding_missing')
  return cloudDeviceId
}

/**
 * Makes one press of each order, with the commands for the single strips and the way through the
 * cloud side by side. `pressStrips` takes them all together and returns one answer for each, which
 * are then joined into one result per strip.
 */
async function control(
  hub: HubContext,
  visit: YardVisit,
  known: CloudLightGroup,
  orders: readonly StripOrder[],
  firstRequestId = hub.createRequestId(),
): Promise<LightGroupMemberResult[]> {
  const { devices } = hub.get()
  const cloudGroups = () => requireCloudFamily(hub.cloud, 'lightGroups')
  const request = () => ({ yardId: visit.scope.yardId, requestId: hub.createRequestId() })

  const presses = orders.map(([action, parameters], index) => {
    const command = { action, parameters } as Command<StripAction>
    // Chosen outside `start`, because `runNewest` may call that twice and `readStatus` has to ask
    // for the same run. The caller's id belongs to the first order only, so that two orders never
    // share a run.
    const runRequestId = index === 0 ? firstRequestId : hub.createRequestId()
    async function start(
      { id: groupId, revision: expectedRevision }: CloudLightGroup,
      assertWanted: ScopeCheck,
    ) {
      const intent = intentOf(command)
      if (!intent) throw new Error('light_cloud_action_unsupported')
      // Stands after the check of the intent and directly before the request, with no wait in
      // between in which the wish could become outdated.
      assertWanted()
      // The order matters: `runRequestId` has to replace the fresh id that `request()` brings
      // along.
      const order = { ...request(), groupId, requestId: runRequestId, expectedRevision, intent }
      return { items: throughCloud(await cloudGroups().control(order)) }
    }
    return {
      commands: new Map(targetIdsOf(hub, known, command).map((id) => [id, command])),
      answerOf: (receipts: Receipts) => ({
        items: [...receipts].map(([deviceId, receipt]) =>
          localGroupControlResult({ command: { ...command, target: { deviceId } }, receipt }, devices),
        ),
      }),
      // Only the members count as meaning. A group renamed meanwhile is switched at its new
      // revision, one with other members is refused with 'changed_before_press'.
      start: (assertWanted: ScopeCheck) =>
        runNewest(hub, {
          known,
          run: (group) => start(group, assertWanted),
          list: () => cloudGroups().list(request()),
          meaningOf: (group) => group.memberIds,
        }),
      async readStatus() {
        const answer = await cloudGroups().status({ ...request(), groupId: known.id, runRequestId })
        return answer && { items: throughCloud(answer) }
      },
    }
  })
  const answers = await pressStrips<{ items: LightGroupMemberResult[] }>(hub, visit, presses)
  return answers.map(({ items }) => items).reduce(joined, [])
}

/** What this phone doesn't know goes by its cloud id, and a group that has no strips yet by its own. */
function targetIdsOf({ get }: HubContext, group: CloudLightGroup, command: Command): readonly string[] {
  const { devices, lightGroups } = get()
  // Null as soon as one member is unknown here: with two members of which the phone knows one, the
  // ids come from the listed group instead.
  const commands = localCommandsForCloudGroup(group, devices, command)
  const listed = lightGroups.find(({ id }) => id === group.id) ?? group
  const ids = commands?.map(({ target }) => target.deviceId) ?? listed.memberIds
  // The group's own id keeps the map of commands from being empty.
  return ids.length > 0 ? ids : [group.id]
}

/** A strip has done what was asked once it has done all of it. */
function joined(before: readonly LightGroupMemberResult[], next: readonly LightGroupMemberResult[]) {
  // The later result counts unless the earlier one wasn't executed. 'failed' then 'executed' stays
  // 'failed', 'executed' then 'pending' is 'pending', and of two that both fell short the first is
  // kept.
  const results = new Map(next.map((result) => [result.deviceId, result]))
  for (const result of before) if (result.status !== 'executed') results.set(result.deviceId, result)
  return [...results.values()]
}

/**
 * Power is translated here, everything else by `cloudGroupIntentForAction`. Null means that the
 * cloud has no such order for groups, and `start` then throws before sending.
 */
const intentOf = ({ action, parameters }: Command<StripAction>): LightGroupIntent | null =>
  action === 'light.power.set'
    ? { operation: 'setPower', on: parameters.on }
    : cloudGroupIntentForAction(action, parameters)

/**
 * Each item carries the id of its run, so that its status can be asked for later. `isExpired` is
 * left out unless it's true.
 */
const throughCloud = ({ items, expired, requestId }: CloudLightGroupRun): LightGroupMemberResult[] =>
  items.map((item) => ({
    ...item,
    route: 'cloud',
    runRequestId: requestId,
    ...(expired && { isExpired: true }),
  }))
