// For tests: a garden with one light strip in reach, and all that the app has between a command and the strip.

import { vi } from 'vitest'
import {
  type CommandOptions,
  ControlRouter,
  DeviceApplicationService,
  type DeviceCommand,
} from '../device-control/core'
import { LightBleControlAdapter } from '../device-control/light-ble/light-ble-control-adapter'
import { LocalDeviceRepository } from '../storage/local-device-repository'
import { lightStrip, openTestDatabase } from '../storage/test-database'
import { stripInRange } from './connected-strip.fixture'
import type { SimulatedLightStripOptions } from './light-strip'

export const owner = {
  accountId: 'account',
  yardId: 'yard',
  role: 'owner',
  key: 'account:yard',
  generation: 1,
} as const

export const hedge = { deviceId: 'hedge' }

export async function stripGarden(options?: SimulatedLightStripOptions) {
  const range = stripInRange(options)
  const { strip, central, runtime } = range
  const database = await openTestDatabase()
  const devices = new LocalDeviceRepository(async () => database)
  await devices.save(lightStrip({ id: hedge.deviceId, peripheralLocator: strip.id }))

  const adapter = new LightBleControlAdapter(central, runtime, {
    resolve: async (deviceId) => (deviceId === hedge.deviceId ? { peripheralId: strip.id } : null),
  })
  const router = new ControlRouter()
  router.register(adapter)
  const service = new DeviceApplicationService(router, devices)
  const send = (action: string, parameters: DeviceCommand['parameters'] = {}, how?: CommandOptions) =>
    finished(service.execute(owner, hedge, action, parameters, how))
  return { ...range, adapter, router, service, send }
}

/** Lets simulated time pass until the work has ended. */
export async function finished<Result>(work: Promise<Result>): Promise<Result> {
  let isRunning = true
  const end = () => {
    isRunning = false
  }
  work.then(end, end)
  await vi.advanceTimersByTimeAsync(0)
  while (isRunning) await vi.advanceTimersByTimeAsync(50)
  return work
}
