import { lightStripProductKey } from '../../domain/controller/products'
import { parseYardLocationSync, type YardLocationSync } from '../../domain/yard-location-sync'
import { asChoice, asRecord, asString, asText, demand, orNull } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'

/** A light strip that the cloud knows and that can be bound to a yard. */
export type LightStripCandidate = {
  thingId: string
  displayName: string
  productKey: typeof lightStripProductKey
  connectionStatus: 'online' | 'offline' | 'unknown'
  /** Lower case, with colons. */
  macAddress: string
}

export type LightStripBindRequest = {
  yardId: string
  thingId: string
  macAddress: string
  name: string
  areaId: string | null
  requestId: string
}

export type LightStripCloudBinding = {
  deviceId: string
  bindingId: string
  yardId: string
  thingId: string
  name: string
  areaId: string | null
  cloudBound: true
  installationSync?: YardLocationSync
}

export function createLightStripOnboardingApi(lookUp: EdgeInvoker, bind: EdgeInvoker) {
  return {
    async lookupByMac(request: { yardId: string; macAddress: string; requestId: string }) {
      return mapCandidate(await lookUp(request))
    },

    async lookupBySerialNumber(request: { yardId: string; serialNumber: string; requestId: string }) {
      return mapCandidate(await lookUp(request))
    },

    async bind(request: LightStripBindRequest): Promise<LightStripCloudBinding> {
      return mapBinding(await bind(request))
    },
  }
}

function mapCandidate(answer: unknown): LightStripCandidate {
  const candidate = asRecord(answer)
  return {
    thingId: asText(candidate.thingId),
    displayName: asText(candidate.displayName),
    productKey: asChoice(candidate.productKey, [lightStripProductKey]),
    connectionStatus: asChoice(candidate.connectionStatus, ['online', 'offline', 'unknown']),
    macAddress: asMacAddress(candidate.macAddress),
  }
}

function asMacAddress(value: unknown): string {
  const macAddress = asText(value)
  demand(/^[0-9a-f]{2}(:[0-9a-f]{2}){5}$/.test(macAddress))
  return macAddress
}

function mapBinding(answer: unknown): LightStripCloudBinding {
  const { cloudBound, installationSync, ...binding } = asRecord(answer)
  demand(cloudBound === true)
  return {
    deviceId: asText(binding.deviceId),
    bindingId: asText(binding.bindingId),
    yardId: asText(binding.yardId),
    thingId: asText(binding.thingId),
    name: asText(binding.name),
    areaId: orNull(binding.areaId, asString),
    cloudBound,
    ...(installationSync ? { installationSync: parseYardLocationSync(installationSync) } : {}),
  }
}
