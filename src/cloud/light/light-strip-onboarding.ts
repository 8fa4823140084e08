/*
 * Finds a light strip by MAC address or serial number and binds it to a yard. Lookup and binding
 * go through two separate invokers, and each answer passes one strict reader. A lookup yields the
 * `thingId` and `macAddress` that a bind request needs. Wrong answers end in the readers' general
 * error, as no text of its own is set here.
 */
import { lightStripProductKey, parseYardLocationSync } from '../../domain'
import { asString, asText, checked, oneOf, orNull, recordOf } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'

const asCandidate = recordOf({
  thingId: asText,
  displayName: asText,
  productKey: oneOf(lightStripProductKey),
  connectionStatus: oneOf('online', 'offline', 'unknown'),
  /** Lower case, with colons. */
  macAddress: checked(asText, (address) => /^[0-9a-f]{2}(:[0-9a-f]{2}){5}$/.test(address)),
})
/** A light strip that the cloud knows and that can be bound to a yard. */
export type LightStripCandidate = ReturnType<typeof asCandidate>

/**
 * `cloudBound` must be true, so an answer that reports no binding is refused.
 */
const asBinding = recordOf({
  deviceId: asText,
  bindingId: asText,
  yardId: asText,
  thingId: asText,
  name: asText,
  areaId: orNull(asString),
  cloudBound: oneOf(true),
  // A missing or null sync becomes undefined; anything else truthy must get through the parser.
  installationSync: (sync) => (sync ? parseYardLocationSync(sync) : undefined),
})
export type LightStripCloudBinding = ReturnType<typeof asBinding>

export type LightStripBindRequest = {
  yardId: string
  thingId: string
  macAddress: string
  name: string
  areaId: string | null
  requestId: string
}

export function createLightStripOnboardingApi(lookUp: EdgeInvoker, bind: EdgeInvoker) {
  return {
    async lookupByMac(request: { yardId: string; macAddress: string; requestId: string }) {
      return asCandidate(await lookUp(request))
    },

    async lookupBySerialNumber(request: { yardId: string; serialNumber: string; requestId: string }) {
      return asCandidate(await lookUp(request))
    },

    async bind(request: LightStripBindRequest): Promise<LightStripCloudBinding> {
      return asBinding(await bind(request))
    },
  }
}
