// The devices of a yard as the cloud lists them, and one device in detail.

import type { PlainRecord } from '../../domain/plain-values'
import { asBoolean, asChoice, asCount, asList, asRecord, asText, demand, orNull } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'

export type CloudDeviceListPage = {
  items: CloudDeviceListItem[]
  /** Null on the last page. */
  nextCursor: string | null
  warnings: CloudDeviceWarning[]
}

export type CloudDeviceListItem = {
  deviceId: string
  yardId: string
  areaId: string | null
  name: string
  kind: string
  cloudBound: boolean
  bindingId: string | null
  thingId: string | null
  productKey: string | null
  runtimeDisplayName: string | null
  macAddress: string | null
  connectionStatus: string | null
  reachable: boolean | null
  connectorState: string | null
  lastSeenAt: string | null
  stateVersion: number | null
  onOff: EndpointOnOff[]
  runtimeUpdatedAt: string | null
  warnings: CloudDeviceWarning[]
}

export type EndpointOnOff = { endpointId: string; on: boolean | null; observedAt: string | null }

const warningCodes = [
  'runtime_device_not_found',
  'runtime_state_not_found',
  'runtime_state_unavailable',
  'connector_device_not_found',
  'connector_state_not_found',
  'connector_runtime_unavailable',
] as const

export type CloudDeviceWarning = {
  code: (typeof warningCodes)[number]
  message: string
  affectedCount?: number
}

export type CloudDeviceDetail = {
  deviceId: string
  bindingId: string
  yardId: string
  areaId: string | null
  name: string
  kind: string
  thingId: string
  boundAt: string | null
  runtime: CloudDeviceRuntime
  warnings: CloudDeviceWarning[]
}

export type CloudDeviceRuntime = {
  displayName: string | null
  serialNumber: string | null
  macAddress: string | null
  productKey: string | null
  profileRevision: string | null
  connectionStatus: string | null
  connectorState: string | null
  stateVersion: number | null
  presence: CloudDevicePresence
  onOff: EndpointOnOff[]
}

export type CloudDevicePresence = {
  reachable: boolean | null
  lastSeenAt: string | null
  lastConnectedAt: string | null
  lastDisconnectedAt: string | null
}

export type DeviceListRequest = {
  yardId: string
  requestId: string
  limit?: number
  /** Null asks for the first page, then each page's `nextCursor` for the next. */
  cursor?: string | null
}

export function createDeviceQueryApi(listDevices: EdgeInvoker, readDetail: EdgeInvoker) {
  return {
    async listByYard({ yardId, requestId, limit, cursor }: DeviceListRequest): Promise<CloudDeviceListPage> {
      const page = await listDevices({
        yardId,
        requestId,
        ...(limit !== undefined && { limit }),
        ...(cursor !== undefined && { cursor }),
      })
      return mapDeviceListPage(page)
    },

    async getByThingId({
      thingId,
      requestId,
    }: {
      thingId: string
      requestId: string
    }): Promise<CloudDeviceDetail> {
      return mapDeviceDetail(await readDetail({ thingId, requestId }))
    },
  }
}

export function mapDeviceListPage(answer: unknown): CloudDeviceListPage {
  const page = asRecord(answer)
  return {
    items: asList(page.items).map(mapDeviceListItem),
    nextCursor: orNull(page.nextCursor, asText),
    warnings: asList(page.warnings).map(mapWarning),
  }
}

function mapDeviceListItem(answer: unknown): CloudDeviceListItem {
  const item = asRecord(answer)
  const cloudBound = asBoolean(item.cloudBound)
  const bindingId = orNull(item.bindingId, asText)
  const thingId = orNull(item.thingId, asText)
  demand(cloudBound === (bindingId !== null && thingId !== null))
  return {
    deviceId: asText(item.deviceId),
    yardId: asText(item.yardId),
    areaId: orNull(item.areaId, asText),
    name: asText(item.name),
    kind: asText(item.kind),
    cloudBound,
    bindingId,
    thingId,
    productKey: orNull(item.productKey, asText),
    runtimeDisplayName: orNull(item.runtimeDisplayName, asText),
    macAddress: macAddressOf(item),
    connectionStatus: orNull(item.connectionStatus, asText),
    reachable: orNull(item.reachable, asBoolean),
    connectorState: orNull(item.connectorState, asText),
    lastSeenAt: orNull(item.lastSeenAt, asText),
    stateVersion: orNull(item.stateVersion, asCount),
    onOff: asList(item.onOff).map(mapOnOff),
    runtimeUpdatedAt: orNull(item.runtimeUpdatedAt, asText),
    warnings: asList(item.warnings).map(mapWarning),
  }
}

export function mapDeviceDetail(answer: unknown): CloudDeviceDetail {
  const detail = asRecord(answer)
  return {
    deviceId: asText(detail.deviceId),
    bindingId: asText(detail.bindingId),
    yardId: asText(detail.yardId),
    areaId: orNull(detail.areaId, asText),
    name: asText(detail.name),
    kind: asText(detail.kind),
    thingId: asText(detail.thingId),
    boundAt: orNull(detail.boundAt, asText),
    runtime: mapRuntime(asRecord(detail.runtime)),
    warnings: asList(detail.warnings).map(mapWarning),
  }
}

function mapRuntime(runtime: PlainRecord): CloudDeviceRuntime {
  const presence = asRecord(runtime.presence)
  return {
    displayName: orNull(runtime.displayName, asText),
    serialNumber: orNull(runtime.serialNumber, asText),
    macAddress: macAddressOf(runtime),
    productKey: orNull(runtime.productKey, asText),
    profileRevision: orNull(runtime.profileRevision, asText),
    connectionStatus: orNull(runtime.connectionStatus, asText),
    connectorState: orNull(runtime.connectorState, asText),
    stateVersion: orNull(runtime.stateVersion, asCount),
    presence: {
      reachable: orNull(presence.reachable, asBoolean),
      lastSeenAt: orNull(presence.lastSeenAt, asText),
      lastConnectedAt: orNull(presence.lastConnectedAt, asText),
      lastDisconnectedAt: orNull(presence.lastDisconnectedAt, asText),
    },
    onOff: asList(runtime.onOff).map(mapOnOff),
  }
}

// The one member that may be missing.
const macAddressOf = ({ macAddress = null }: PlainRecord) => orNull(macAddress, asText)

function mapOnOff(answer: unknown): EndpointOnOff {
  const endpoint = asRecord(answer)
  return {
    endpointId: asText(endpoint.endpointId),
    on: orNull(endpoint.on, asBoolean),
    observedAt: orNull(endpoint.observedAt, asText),
  }
}

function mapWarning(answer: unknown): CloudDeviceWarning {
  const { code, message, affectedCount } = asRecord(answer)
  const warning = { code: asChoice(code, warningCodes), message: asText(message) }
  if (affectedCount === undefined) return warning
  demand(affectedCount !== 0)
  return { ...warning, affectedCount: asCount(affectedCount) }
}
