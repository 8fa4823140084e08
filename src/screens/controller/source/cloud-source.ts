// A real controller, as its screens see it: its view, what may be done with it now, and the commands, which say
// themselves what went wrong.

import type { IdempotentRequestTracker } from '../../../cloud'
import {
  atRest,
  type ControllerActionKind,
  canControlControllerMaster,
  canControlControllerTarget,
  canEditControllerGroups,
  canEditControllerLighting,
  controllerGroupTemperature,
  controllerTargetKey,
  type MultiChannelController,
  readyGroupLamps,
} from '../../../cloud-control'
import { can } from '../../../device-control'
import type { CloudArea, ControllerCommandTarget, ControllerOperation, YardRole } from '../../../domain'
import type { tx } from '../../../i18n'
import {
  type ControllersState,
  controllerOperationsOf,
  leftOutLamps,
  pressController,
} from '../../../state/controllers'
import type { ReportError } from '../../../state/error-feedback'
import type {
  DeviceMetaPatch,
  LampGroup,
  LampPatch,
  MultiChannelLamp,
  MultiChannelLightRouteSource,
} from '../../../state/lamps'
import { areaName, controllerView } from './controller-view'
import {
  controllerAppearanceActionForPatch,
  controllerPreviewForPatch,
  presentControllerGroupLamp,
} from './lamp-lighting'
import { controllerControlUnavailableMessage } from './refusals'

/**
 * What a source is built from. `controller` is one reading that stays as it is, while
 * `controllers` can be asked again by id for what has been read since.
 */
export type CloudSourceSurroundings = {
  controller: MultiChannelController
  controllers: ControllersState
  accountId: string | null
  yardId: string | null
  role: YardRole
  areas: readonly CloudArea[]
  t: typeof tx
  /** Why something wasn't done. */
  notify: (text: string) => void
  /**
   * Gets the failures of commands that were sent. What is refused beforehand goes to `notify`
   * instead.
   */
  reportError: ReportError
  /** A failed change that is tried again unchanged keeps its request id. */
  requests: Record<'settings' | 'groups', IdempotentRequestTracker>
}

/**
 * Builds the source from one reading of the controller. A lamp's or group's command takes the same
 * path each time: find the target, ask `allows`, then either say the reason through `refuse` and
 * return undefined, or pass the command to `submit`. Changes to groups and settings carry a
 * request id instead and reject when they fail.
 */
export function createCloudSource(surroundings: CloudSourceSurroundings): MultiChannelLightRouteSource {
  const { controller, controllers, accountId, yardId, role, areas, t, notify, reportError } = surroundings
  // A missing `groupSnapshot` means that the groups aren't known, which differs from knowing that
  // there are none: groups can't be created or changed then.
  const { id: controllerId, operations = [], groupSnapshot } = controller
  const device = controllerView(controller, areas, controllers.power(controllerId), t)
  const lamps = device.attachedLamps ?? []

  const canOperate = can(role, 'device.control')

  /** One lamp that can obey is enough for a group. */
  const allows = (target: ControllerCommandTarget, action: ControllerActionKind) =>
    target.kind === 'group'
      ? readyGroupLamps(atRest(controller), role, target, action).length > 0
      : canControlControllerTarget(atRest(controller), role, target, action)
  const findGroup = (groupId: string) => controller.groups.find(({ id }) => id === groupId)
  // A group that isn't found, or has no cloud part, gets revision 0. That lets a target be made
  // for `refuse` before it is clear whether the group can be commanded at all.
  const groupTarget = (groupId: string) => ({
    kind: 'group' as const,
    groupId,
    expectedRevision: findGroup(groupId)?.cloud?.revision ?? 0,
  })

  // Returns undefined, so a command can return this call directly where it has nothing to send.
  const unsupported = () => void notify(t('controllerCloud.unsupportedPhaseOne'))
  // Finds the reason for a command that `allows` turned down. Where no particular reason is found,
  // the general one is said, so a press is never refused in silence.
  function refuse(target: ControllerCommandTarget, action: ControllerActionKind): undefined {
    const reason = controllerControlUnavailableMessage(controller, role, target, action, t)
    notify(reason ?? t('controllerCloud.controlBlocked.state_unavailable'))
  }

  const send = (part: CommandedPart, command: Command) =>
    pressController(controllers, controllerId, part, command, reportError)

  // Sends a lamp's or group's command and waits for its receipt. Without a receipt, or with one
  // that holds no operation, the result is null; otherwise it is the receipt's first operation.
  async function submit(
    target: ControllerCommandTarget,
    command: Command,
  ): Promise<ControllerOperation | null> {
    const receipt = await send(controllerTargetKey(target), command)
    // Asks the store again, because `controller` was read before the press and can't tell which
    // lamps failed to follow it. Lamps left out are a message and not a failure: the operation is
    // still returned.
    const leftOut =
      receipt && target.kind === 'group'
        ? leftOutLamps(controllers.find(controllerId), { id: target.groupId })
        : null
    if (leftOut) notify(leftOut)
    return (receipt && controllerOperationsOf(receipt)[0]) ?? null
  }

  // Screens count channels in numbers, while outputs have text ids: channel 2 is the output '2'.
  function setOutput(channelId: number, on: boolean) {
    const output = controller.outputs.find(({ id }) => id === String(channelId))
    return output
      ? send(`output:${output.id}`, ({ setOutput }) => setOutput(controllerId, output.id, on))
      : unsupported()
  }

  // A patch of the power alone becomes a power command, and any other patch a preview. `{ on:
  // false }` switches the lamp off, while `{ on: true, brightness: 40 }` sends a preview and
  // leaves the power untouched.
  function patchDeviceLamp(childDeviceId: string, patch: LampPatch) {
    const lamp = lamps.find(({ id }) => id === childDeviceId)
    if (!lamp) {
      notify(
        t('controllerCloud.controlBlocked.child_unavailable', { name: t('controllerCloud.childTarget') }),
      )
      return
    }
    const target = { kind: 'child', childDeviceId } as const
    const power = powerOf(patch)
    // Compared with null because false is a real wish: a plain truth test would turn switching off
    // into a preview.
    if (power !== null) {
      if (!allows(target, 'power')) return refuse(target, 'power')
      return submit(target, ({ setChild }) => setChild(controllerId, childDeviceId, power))
    }

    if (!allows(target, 'preview')) return refuse(target, 'preview')
    const settings = controllerPreviewForPatch(lamp, patch)
    // Known only once the patch has been merged with how the lamp looks now: a patch that names no
    // mode can still end up as white light, which needs a temperature range.
    if (settings.mode === 'cct' && !lamp.temperatureRange) return refuse(target, 'temperature')
    return submit(target, ({ setChildPreview }) => setChildPreview(controllerId, childDeviceId, settings))
  }

  // A group has no look of its own, so its first attached member stands in, with the group's
  // operations laid over it. First means first among the controller's lamps, not in `memberIds`. A
  // group that is missing or has no attached member gives null.
  function groupAppearanceSource(groupId: string): MultiChannelLamp | null {
    const { memberIds = [] } = findGroup(groupId) ?? {}
    const member = lamps.find(({ id }) => memberIds.includes(id))
    if (!member) return null
    // The member's own temperature range is taken off, as it holds for that lamp alone. The group
    // gets the range that `controllerGroupTemperature` finds for it, or none, and then white light
    // is refused below.
    const { temperatureRange: _, ...appearance } = presentControllerGroupLamp(member, operations, groupId)
    const common = controllerGroupTemperature(controller, groupId)
    if (!common) return appearance
    const temperatureRange = { minimum: common.minimumKelvin, maximum: common.maximumKelvin }
    return { ...appearance, temperatureRange }
  }

  function patchDeviceGroup(groupId: string, patch: LampPatch) {
    const target = groupTarget(groupId)
    const group = findGroup(groupId)
    // Without its cloud part the group has no revision to name in a command, so this comes before
    // every other check.
    if (!group?.cloud) return refuse(target, 'power')
    // Looked up before the power is dealt with, so a group without attached members is turned down
    // for on and off as well.
    const appearance = groupAppearanceSource(groupId)
    if (!appearance) {
      notify(t('controllerCloud.controlBlocked.group_members_unavailable'))
      return
    }
    const power = powerOf(patch)
    if (power !== null) {
      if (!allows(target, 'power')) return refuse(target, 'power')
      return submit(target, ({ setGroup }) => setGroup(controllerId, groupId, power))
    }

    // The kind chosen here is also the action that is asked for: moving colours need the right to
    // 'effect', everything else the right to 'preview'.
    const action = controllerAppearanceActionForPatch(appearance, patch)
    if (!allows(target, action.kind)) return refuse(target, action.kind)
    if (action.kind === 'effect') {
      return submit(target, ({ setGroupEffect }) => setGroupEffect(controllerId, groupId, action.recipe))
    }
    if (action.settings.mode === 'cct' && !appearance.temperatureRange) {
      notify(t('controllerCloud.controlBlocked.group_temperature_unavailable'))
      return
    }
    return submit(target, ({ setGroupPreview }) => setGroupPreview(controllerId, groupId, action.settings))
  }

  /** Failures are the caller's to tell. */
  async function changeGroup(fingerprint: object, change: (requestId: string) => Promise<void>) {
    // Without a snapshot there is no revision that the change could be based on.
    if (!groupSnapshot) throw new Error('controller_group_mutation_unavailable')
    const { groups } = surroundings.requests
    // What is sent names the revision too: after the groups have changed it is another request.
    const { revision } = controllers.find(controllerId)?.groupSnapshot ?? groupSnapshot
    // The id hangs on the account, yard, controller and revision as well as on the change, so the
    // same edit made elsewhere is not taken for a retry.
    const scope = { accountId, yardId, controllerId, revision }
    await change(groups.requestIdFor(JSON.stringify({ ...scope, ...fingerprint })))
    // Reached only when the change succeeded. After a failure the id stays, and the same change
    // sent again is recognised as the same request; after success an equal change is a new one.
    groups.clear()
  }

  async function upsertDeviceGroup({ id, name, type, memberIds }: LampGroup) {
    if (type !== 'tw' && type !== 'rgbtw') throw new Error('controller_group_mutation_unavailable')
    // Picks out the four fields that are sent, so nothing else the group object carries can change
    // the fingerprint and with it the request id.
    const input = { id, name, type, memberIds }
    await changeGroup({ operation: 'save', input }, (requestId) =>
      controllers.saveGroup(controllerId, input, requestId),
    )
  }

  const deleteDeviceGroup = (groupId: string) =>
    changeGroup({ operation: 'remove', groupId }, (requestId) =>
      controllers.deleteGroup(controllerId, groupId, requestId),
    )

  /** Somebody else's settings may have been read since this source was made. */
  function newestMeta() {
    // Falls back on the first reading when the store no longer finds the controller.
    const { name, areaId, homeVisible } = controllers.find(controllerId) ?? controller
    return { name, areaId, homeVisible }
  }

  /** Failures are the caller's to tell. */
  async function updateSettings({ name, area, homeVisible }: DeviceMetaPatch) {
    const known = newestMeta()
    // Forms work with area names, the cloud with ids. A name that no area has, such as the label
    // for unassigned, gives null.
    const chosenAreaId = areas.find((candidate) => candidate.name === area)?.id ?? null
    // The update always holds all the settings, so what the patch leaves out is filled in from the
    // newest known ones. With `{ name: 'Pond' }` the area id is kept; with `{ area: 'Unassigned'
    // }` it becomes null. A `homeVisible` of false survives, since `??` only replaces null and
    // undefined.
    const update = {
      deviceId: controllerId,
      name: name ?? known.name,
      areaId: area === undefined ? known.areaId : chosenAreaId,
      visible: homeVisible ?? known.homeVisible,
    }
    const { settings } = surroundings.requests
    // `known` is part of the key: if other settings have been read in the meantime, the same
    // update counts as a new request.
    const change = [accountId, yardId, 'updateSettings', update, known]
    const requestId = settings.requestIdFor(JSON.stringify(change))
    await controllers.updateSettings({ ...update, requestId })
    settings.clear()
  }

  return {
    mode: 'cloud',
    capabilities: {
      master: canControlControllerMaster(atRest(controller), role),
      outputs: controller.outputs.some(({ id }) => allows({ kind: 'output', outputId: id }, 'power')),
      childPower: lamps.some(({ id }) => allows(lampTarget(id), 'power')),
      childAppearance: lamps.some(({ id }) => allows(lampTarget(id), 'preview')),
      groupCreation: canOperate && groupSnapshot !== undefined,
      groups: canEditControllerGroups(atRest(controller), role),
      schedules: true,
      settings: role === 'owner',
      discoverAttached: role === 'owner',
    },
    // What the cloud told before it fell silent says nothing.
    online: controllers.isUnread(controllerId, 'details') ? 'unknown' : controller.online,
    operations,
    timedOutOperationIds: controllers.timedOutOperationIds,
    observationScopeKey: JSON.stringify([accountId, yardId, role, controllerId]),
    device,
    areGroupsKnown: groupSnapshot !== undefined,
    refreshDetail: () => controllers.refreshDetail(controllerId),
    readLastLighting: controllers.readLastLighting,
    readSavedLighting: controllers.readSavedLighting,
    previewLighting: controllers.previewLighting,
    saveLighting: controllers.saveLighting,
    groupAppearanceSource,
    // The reading goes into the store, so it has to finish before `newestMeta` is asked;
    // `controller` would still give the old values. The area is returned as a name, the form in
    // which `patchDeviceMeta` takes it.
    async readDeviceMeta() {
      await controllers.readSettings(controllerId)
      const { name, areaId, homeVisible } = newestMeta()
      return { name, area: areaName(areaId, areas, t), homeVisible }
    },

    canCloseObservation(operationId) {
      const operation = operations.find((candidate) => candidate.operationId === operationId)
      return canOperate && operation !== undefined && canEndWait(operation)
    },
    closeObservation: (operationId) => controllers.closeObservation(controllerId, operationId),

    // Has to be the same `output:` key that `setOutput` sends its command under, or a press under
    // way would not be found.
    isSwitching: (channelId) => controllers.isMutating(controllerId, `output:${channelId}`),
    canControlChannel(channelId) {
      const output = controller.outputs.find(({ id }) => id === String(channelId))
      return output !== undefined && allows({ kind: 'output', outputId: output.id }, 'power')
    },
    canControlLamp: (lampId, action) => allows(lampTarget(lampId), action),
    canSaveLampLighting: (lampId) => canEditControllerLighting(controller, role, lampTarget(lampId)),
    canSaveGroupLighting: (groupId) =>
      findGroup(groupId)?.cloud !== undefined &&
      canEditControllerLighting(controller, role, groupTarget(groupId)),
    canControlGroup: (groupId, action) =>
      findGroup(groupId)?.cloud !== undefined && allows(groupTarget(groupId), action),

    toggleDevicePower() {
      // Asked at the moment of the press, not taken from `device`, which keeps the power it was
      // built with.
      const power = controllers.power(controllerId)
      if (power === 'unknown') return unsupported()
      // What is partly on goes off.
      return send('master', ({ setMaster }) => setMaster(controllerId, power === 'off'))
    },
    setChannelPower: setOutput,
    toggleChannelPower(channelId) {
      // A missing output and one whose power is unknown both end up as null, and neither has an
      // opposite to switch to. False must stay apart from null here, as it means that the output
      // can be switched on.
      const { on = null } = controller.outputs.find(({ id }) => id === String(channelId)) ?? {}
      return on === null ? unsupported() : setOutput(channelId, !on)
    },
    patchDeviceLamp,
    patchDeviceGroup,
    upsertDeviceGroup,
    deleteDeviceGroup,
    patchDeviceMeta: (patch) => (role === 'owner' ? updateSettings(patch) : unsupported()),

    // Lamps and groups belong to no single output.
    patchLamp: (_, lampId, patch) => patchDeviceLamp(lampId, patch),
    patchGroup: (_, groupId, patch) => patchDeviceGroup(groupId, patch),
    upsertGroup: (_, group) => upsertDeviceGroup(group),
    deleteGroup: (_, groupId) => deleteDeviceGroup(groupId),
    applyChannelAppearance: unsupported,
    addLampColor: unsupported,
    removeLampColor: unsupported,
    replaceLampColor: unsupported,
    setLampEffect: unsupported,
    upsertSchedule: unsupported,
    deleteSchedule: unsupported,
    previewScheduleAction: unsupported,
  }
}

/**
 * Both types are taken from `pressController`, so a change to its parameters shows up here when
 * types are checked.
 */
type CommandedPart = Parameters<typeof pressController>[2]
type Command = Parameters<typeof pressController>[3]

/** Only a lamp's or a group's command whose outcome is unclear can be given up. */
export const canEndWait = ({ target, terminal, executionStatus }: ControllerOperation): boolean =>
  target.kind !== 'output' && !terminal && executionStatus === 'ambiguous'

/**
 * `as const` keeps 'child' a literal, without which the object would not fit the target type.
 */
const lampTarget = (childDeviceId: string) => ({ kind: 'child', childDeviceId }) as const

/** Null when more than the power changes: then it isn't touched. */
const powerOf = ({ on, ...others }: LampPatch): boolean | null =>
  typeof on === 'boolean' && Object.keys(others).length === 0 ? on : null
