// For tests: a garden with one light strip in reach, and all that the app has between a command and the strip.

import {
  type Command,
  type CommandOptions,
  ControlRouter,
  DeviceApplicationService,
} from '../device-control/core'
import { LightBleControlAdapter } from '../device-control/light-ble/light-ble-control-adapter'
import { lightStrip, openTestDatabase } from '../storage/database.fixture'
import { LocalDeviceRepository } from '../storage/local-device-repository'
import { stripInRange } from './connected-strip.fixture'
import type { SimulatedLightStripOptions } from './light-strip/light-strip'
import { finished } from './simulated-time.fixture'

export { finished }

export const owner = {
  accountId: 'account',
  yardId: 'yard',
  role: 'owner',
  key: 'account:yard',
  generation: 1,
} as const

export const hedge = { deviceId: 'hedge' }

/**
 * The stored device, the adapter's resolver and the simulated range share one strip id, so a
 * command for `hedge` runs from the service through the router and the adapter to that strip.
 */
export async function stripGarden(options?: SimulatedLightStripOptions) {
  const range = stripInRange(options)
  const { strip, central, runtime } = range
  const database = await openTestDatabase()
  const devices = new LocalDeviceRepository(async () => database)
  await devices.save(lightStrip({ id: hedge.deviceId, peripheralLocator: strip.id }))

  const adapter = new LightBleControlAdapter(central, runtime, {
    // Any device other than `hedge` resolves to null, so no other id leads to the strip.
    resolve: async (deviceId) => (deviceId === hedge.deviceId ? { peripheralId: strip.id } : null),
  })
  const router = new ControlRouter()
  router.register(adapter)
  const service = new DeviceApplicationService(router, devices)
  /** Also what the app wouldn't send. */
  const send = (action: string, parameters: object = {}, how?: CommandOptions) => {
    // The cast switches off the check that action and parameters fit together, which lets a test
    // send a malformed command.
    const command = { action, parameters } as Command
    // `finished` moves the fake clock until the command settles, so fake timers must be on before
    // `send` is called.
    return finished(service.execute(owner, hedge, command.action, command.parameters, how))
  }
  return { ...range, adapter, router, service, send }
}
