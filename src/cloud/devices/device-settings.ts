/*
 * Reads and changes the settings of a yard's devices through one edge function, chosen by the
 * `action` in the body. Each answer passes a parser inside `readAnswer` before a caller sees it.
 * The calls share no state besides `invoke`.
 */
import { parseYardLocationSync, type YardLocationSync } from '../../domain'
import { CorvaneError } from '../errors/errors'
import { asBoolean, asString, asText, listOf, orNull, readAnswer, recordOf } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'

/**
 * An empty name or area passes here, while `null` passes for the area alone.
 */
const asSettings = recordOf({
  deviceId: asText,
  yardId: asText,
  name: asString,
  areaId: orNull(asString),
  /** Whether the device is shown on the home tab. */
  visible: asBoolean,
})
export type CloudDeviceSettings = ReturnType<typeof asSettings>

export type DeviceRequest = { yardId: string; deviceId: string; requestId: string }

export function createDeviceSettingsApi(invoke: EdgeInvoker) {
  async function locationSync(action: string, request: DeviceRequest): Promise<YardLocationSync> {
    const answer = await invoke({ ...request, action })
    return readAnswer('Invalid installation response', () => parseYardLocationSync(answer))
  }

  async function list(request: { yardId: string; requestId: string }): Promise<CloudDeviceSettings[]> {
    const answer = await invoke({ ...request, action: 'list' })
    return readAnswer(invalidSettings, () => listOf(asSettings)(answer))
  }

  return {
    list,

    // There is no action for one device: the whole yard is listed and searched, and `deviceId` is
    // kept out of the request.
    async get({ deviceId, ...request }: DeviceRequest): Promise<CloudDeviceSettings> {
      const found = (await list(request)).find((settings) => settings.deviceId === deviceId)
      if (found) return found
      throw new CorvaneError('not_found', 'The device has left the yard')
    },

    // Gives the settings as the backend answered them, not as they were sent.
    async update(request: CloudDeviceSettings & { requestId: string }): Promise<CloudDeviceSettings> {
      const answer = await invoke({ ...request, action: 'update' })
      return readAnswer(invalidSettings, () => asSettings(answer))
    },

    /** Sends the yard's position and time zone to the device. */
    applyYardLocation: (request: DeviceRequest) => locationSync('applyYardLocation', request),

    getYardLocationSync: (request: DeviceRequest) => locationSync('getYardLocationSync', request),
  }
}

/**
 * Declared last, yet set by the time a method reads it, since that happens only on a call.
 */
const invalidSettings = 'Invalid device settings response'
