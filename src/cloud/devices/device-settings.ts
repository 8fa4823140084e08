import { parseYardLocationSync, type YardLocationSync } from '../../domain/yard-location-sync'
import { asBoolean, asList, asRecord, asString, asText, orNull, readAnswer } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'

export type CloudDeviceSettings = {
  deviceId: string
  yardId: string
  name: string
  areaId: string | null
  /** Whether the device is shown on the home tab. */
  visible: boolean
}

export type DeviceRequest = { yardId: string; deviceId: string; requestId: string }

export function createDeviceSettingsApi(invoke: EdgeInvoker) {
  async function locationSync(action: string, request: DeviceRequest): Promise<YardLocationSync> {
    const answer = await invoke({ ...request, action })
    return readAnswer('Invalid installation response', () => parseYardLocationSync(answer))
  }

  return {
    async list(request: { yardId: string; requestId: string }): Promise<CloudDeviceSettings[]> {
      const answer = await invoke({ ...request, action: 'list' })
      return readAnswer(invalidSettings, () => asList(answer).map(mapSettings))
    },

    async update(request: CloudDeviceSettings & { requestId: string }): Promise<CloudDeviceSettings> {
      const answer = await invoke({ ...request, action: 'update' })
      return readAnswer(invalidSettings, () => mapSettings(answer))
    },

    /** Sends the yard's position and time zone to the device. */
    applyYardLocation: (request: DeviceRequest) => locationSync('applyYardLocation', request),

    getYardLocationSync: (request: DeviceRequest) => locationSync('getYardLocationSync', request),
  }
}

const invalidSettings = 'Invalid device settings response'

function mapSettings(answer: unknown): CloudDeviceSettings {
  const settings = asRecord(answer)
  return {
    deviceId: asText(settings.deviceId),
    yardId: asText(settings.yardId),
    name: asString(settings.name),
    areaId: orNull(settings.areaId, asString),
    visible: asBoolean(settings.visible),
  }
}
