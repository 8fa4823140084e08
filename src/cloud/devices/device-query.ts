// The devices of a yard as the cloud lists them, and one device in detail.

import {
  asBoolean,
  asCount,
  asText,
  checked,
  ifPresent,
  listOf,
  oneOf,
  orNothing,
  orNull,
  recordOf,
  wholeNumber,
} from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'

/**
 * `on` has three states: true, false, and null when no state is given. Don't read null as off.
 */
const asEndpointOnOff = recordOf({ endpointId: asText, on: orNull(asBoolean), observedAt: orNull(asText) })
export type EndpointOnOff = ReturnType<typeof asEndpointOnOff>

/**
 * A plain set of readers, not a reader itself, so that the list item and the detail can both
 * spread it into their own records.
 */
const device = { deviceId: asText, yardId: asText, areaId: orNull(asText), name: asText, kind: asText }

/** What the cloud last heard of it. */
const report = {
  productKey: orNull(asText),
  macAddress: orNothing(asText),
  connectionStatus: orNull(asText),
  connectorState: orNull(asText),
  stateVersion: orNull(asCount),
  onOff: listOf(asEndpointOnOff),
}

/**
 * The codes form a closed list, which also becomes the type of `code`. A new code from the cloud
 * has to be added here before it can be read.
 */
const asWarning = recordOf({
  code: oneOf(
    'runtime_device_not_found',
    'runtime_state_not_found',
    'runtime_state_unavailable',
    'connector_device_not_found',
    'connector_state_not_found',
    'connector_runtime_unavailable',
  ),
  message: asText,
  affectedCount: ifPresent(wholeNumber(1)),
})
export type CloudDeviceWarning = ReturnType<typeof asWarning>

/**
 * `cloudBound` has to be true exactly when both ids are there. True with a null `thingId` gives
 * true === false and is refused. False with just one of the ids passes, since one alone doesn't
 * make a binding.
 */
const asListItem = checked(
  recordOf({
    ...device,
    cloudBound: asBoolean,
    bindingId: orNull(asText),
    thingId: orNull(asText),
    ...report,
    runtimeDisplayName: orNull(asText),
    reachable: orNull(asBoolean),
    lastSeenAt: orNull(asText),
    runtimeUpdatedAt: orNull(asText),
    warnings: listOf(asWarning),
  }),
  ({ cloudBound, bindingId, thingId }) => cloudBound === (bindingId !== null && thingId !== null),
)
export type CloudDeviceListItem = ReturnType<typeof asListItem>

/**
 * The reader serves as the mapping function itself: it takes the raw answer and returns the typed
 * page. Warnings appear twice, for the page as a whole and within each item.
 */
export const mapDeviceListPage = recordOf({
  items: listOf(asListItem),
  /** Null on the last page. */
  nextCursor: orNull(asText),
  warnings: listOf(asWarning),
})
export type CloudDeviceListPage = ReturnType<typeof mapDeviceListPage>

/**
 * Unlike in the list, the binding and thing ids can't be null here, so a device without a binding
 * has no detail. What the cloud last heard sits under `runtime` instead of beside the name.
 */
export const mapDeviceDetail = recordOf({
  ...device,
  bindingId: asText,
  thingId: asText,
  boundAt: orNull(asText),
  runtime: recordOf({
    ...report,
    displayName: orNull(asText),
    serialNumber: orNull(asText),
    profileRevision: orNull(asText),
    presence: recordOf({
      reachable: orNull(asBoolean),
      lastSeenAt: orNull(asText),
      lastConnectedAt: orNull(asText),
      lastDisconnectedAt: orNull(asText),
    }),
  }),
  warnings: listOf(asWarning),
})
export type CloudDeviceDetail = ReturnType<typeof mapDeviceDetail>
/**
 * Taken from the detail by member name, so a change to the reader above carries over to these
 * types.
 */
export type CloudDeviceRuntime = CloudDeviceDetail['runtime']
export type CloudDevicePresence = CloudDeviceRuntime['presence']

export type DeviceListRequest = {
  yardId: string
  requestId: string
  limit?: number
  /** Null asks for the first page, then each page's `nextCursor` for the next. */
  cursor?: string | null
}

type DeviceDetailRequest = { thingId: string; requestId: string }

/**
 * The list and the detail go through separate invokers of the same type. The compiler won't notice
 * if the two are swapped.
 */
export function createDeviceQueryApi(listDevices: EdgeInvoker, readDetail: EdgeInvoker) {
  return {
    // The members are picked one by one, so anything else on the caller's object isn't sent along.
    async listByYard({ yardId, requestId, limit, cursor }: DeviceListRequest): Promise<CloudDeviceListPage> {
      return mapDeviceListPage(await listDevices({ yardId, requestId, limit, cursor }))
    },

    async getByThingId({ thingId, requestId }: DeviceDetailRequest): Promise<CloudDeviceDetail> {
      return mapDeviceDetail(await readDetail({ thingId, requestId }))
    },
  }
}
