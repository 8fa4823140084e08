// The two ways in which the cloud tells of a controller, turned into the one view of it.

import type { CloudDeviceListItem } from '../../cloud'
import {
  CONTROLLER_OUTPUT_ENDPOINTS,
  type ControllerGroupSnapshot,
  type ControllerInventoryItem,
  type ControllerOutputId,
  type ControllerProductKind,
  groupBy,
  type LocalDevice,
} from '../../domain'
import type {
  ControllerConnection,
  ControllerEndpoint,
  ControllerEndpointType,
  ControllerOutput,
  MultiChannelController,
} from './multi-channel-controller'

/** Of a controller whose maker tells no better name, in every language. */
export const defaultControllerModel = '三路控制器'

/** One view for each controller of a yard's inventory, with the lamps under it. */
export function presentCloudControllers(items: readonly ControllerInventoryItem[]): MultiChannelController[] {
  // Every item that isn't a controller counts as a lamp here. One whose parent isn't among the
  // controllers shows up nowhere, since the groups are only ever read by a controller's id.
  const lamps = items.filter((item) => !isController(item))
  const lampsOf = groupBy(lamps, ({ parentDeviceId }) => parentDeviceId)
  return items.filter(isController).map((item) => ({
    id: item.deviceId,
    name: item.name,
    model: defaultControllerModel,
    areaId: item.areaId,
    homeVisible: item.homeVisible,
    online: item.online,
    cloud: item,
    outputs: presentOutputs((id) => {
      // An output that the report leaves out gives undefined twice, which presentOutputs turns
      // into null. That keeps "not reported" apart from "off".
      const report = item.reported?.outputs.find(({ outputId }) => outputId === id)
      return { on: report?.on.value, observedAt: report?.on.observedAt }
    }),
    endpoints: (lampsOf.get(item.deviceId) ?? []).map(presentLamp),
    groups: [],
  }))
}

/** The general device list knows the controllers' own state, but nothing of their lamps. */
export function presentDeviceListControllers(
  items: readonly CloudDeviceListItem[],
  isHomeVisible: (deviceId: string) => boolean = () => true,
): MultiChannelController[] {
  return items.filter(isController).map((item) => ({
    id: item.deviceId,
    name: item.name,
    model: item.runtimeDisplayName ?? item.productKey ?? defaultControllerModel,
    areaId: item.areaId,
    homeVisible: isHomeVisible(item.deviceId),
    online: connectionOf(item),
    outputs: presentOutputs((id) => {
      // The list names outputs by endpoint, so the output id has to go through the table before
      // the two can be compared.
      const report = item.onOff.find(({ endpointId }) => endpointId === CONTROLLER_OUTPUT_ENDPOINTS[id])
      // The time falls back to that of the runtime even when the output has no entry, so a null
      // state can still come with a time.
      return { on: report?.on, observedAt: report?.observedAt ?? item.runtimeUpdatedAt }
    }),
    endpoints: [],
    groups: [],
    operations: [],
  }))
}

/** What this phone kept of controllers, for as long as the cloud hasn't told of them: nothing of their state. */
export const presentStoredControllers = (devices: readonly LocalDevice[]): MultiChannelController[] =>
  devices.filter(isController).map(({ id, cloudDeviceId, displayName, model, areaId, homeVisible }) => ({
    id: cloudDeviceId ?? id,
    name: displayName,
    model,
    areaId,
    homeVisible,
    online: 'unknown',
    outputs: presentOutputs(() => ({})),
    endpoints: [],
    groups: [],
    operations: [],
  }))

/**
 * Replaces the groups as a whole: one that the snapshot lacks is gone from the view. The
 * controller passed in stays as it was, and a copy is returned.
 */
export function applyControllerGroupSnapshot(
  controller: MultiChannelController,
  snapshot: ControllerGroupSnapshot,
): MultiChannelController {
  // Group ids and member ids mean something only under their own controller, so a snapshot of
  // another one is an error and not an empty result.
  if (snapshot.controllerId !== controller.id) throw new Error('controller_group_identity_conflict')
  const groups = snapshot.groups.map((group) => ({
    id: group.id,
    name: group.name,
    type: lampType(group.kind),
    memberIds: group.memberIds,
    cloud: group,
  }))
  return { ...controller, groups, groupSnapshot: snapshot }
}

const isController = ({ kind }: { kind: string }) => kind === 'multi-channel-controller'

/**
 * Every kind but tw-light becomes rgbtw, so a new kind of lamp needs a case of its own here.
 */
const lampType = (kind: ControllerProductKind): ControllerEndpointType =>
  kind === 'tw-light' ? 'tw' : 'rgbtw'

type OutputReport = { on?: boolean | null; observedAt?: string | null }

/**
 * Display numbers run against the ids: output '3' comes first and is shown as 1, output '1' comes
 * last as 3. Look outputs up by id, never by their number or position.
 */
function presentOutputs(reportOf: (id: ControllerOutputId) => OutputReport): ControllerOutput[] {
  return (['3', '2', '1'] as const).map((id, index) => {
    // The defaults replace undefined only; a null from the report passes through and means the
    // same.
    const { on = null, observedAt = null } = reportOf(id)
    return { id, displayNumber: index + 1, name: `分区 ${index + 1}`, on, observedAt }
  })
}

function presentLamp(item: ControllerInventoryItem): ControllerEndpoint {
  // Without a temperature control the range is null, which tells that no limits are known.
  const range = item.control?.temperature
  return {
    id: item.deviceId,
    name: item.name,
    type: lampType(item.kind),
    on: item.reported?.light?.on.value ?? null,
    temperatureRange: range ? { min: range.minimumKelvin, max: range.maximumKelvin } : null,
    cloud: item,
  }
}

function connectionOf({ reachable, connectionStatus }: CloudDeviceListItem): ControllerConnection {
  // A definite reachable wins over the status text: false together with "connected" gives offline.
  // The text counts only when reachable is null, and is compared without case or outer spaces, so
  // " Connected " gives online.
  if (reachable !== null) return reachable ? 'online' : 'offline'
  switch (connectionStatus?.trim().toLowerCase()) {
    case 'online':
    case 'connected':
      return 'online'
    case 'offline':
    case 'disconnected':
      return 'offline'
    default:
      return 'unknown'
  }
}
