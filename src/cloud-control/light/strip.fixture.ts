// A strip that only the cloud reaches: the app's router, its real client and a backend of the test's own.

import { passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import type { LightCloudApi, LightControlState } from '../../cloud'
import {
  type ControlAdapter,
  ControlAdapterError,
  ControlRouter,
  type DeviceCommand,
} from '../../device-control'
import type { PlainRecord } from '../../domain'
import { createKeyValueStorage } from '../../platform/key-value.node'
import { createQueue } from '../../platform/queue'
import { randomUuid } from '../../platform/random'
import type { LightCloudBinding } from './light-cloud-binding'
import { LightCloudControlAdapter } from './light-cloud-control-adapter'

export const localDeviceId = 'strip-on-this-phone'

export const binding: LightCloudBinding = {
  accountId: seeded.member.id,
  localDeviceId,
  cloudDeviceId: seeded.stripIds[0],
  yardId: seeded.yardId,
  presence: 'online',
}

export const journalKey = `garden-strip-pending:["${seeded.member.id}","${seeded.yardId}","${seeded.stripIds[0]}"]`

export async function startStrip({ who = 'member' as 'member' | 'guest' } = {}) {
  const { backend, switches, signIn } = await startGarden()
  const { light: realLight } = await signIn(who)
  const light: LightCloudApi = {
    ...realLight,
    getControlState: async (request) => strip.report(await realLight.getControlState(request)),
  }
  const journal = new Map<string, string>()
  const storage = createKeyValueStorage(journal)
  const demandRoom = () => {
    if (strip.isStorageFull) throw new Error('The phone is full')
  }
  const device = backend.world.devices.find((each) => each.binding?.deviceId === seeded.stripIds[0])
  if (device?.kind !== 'light-strip') throw new Error('The garden has no strip')

  const strip = {
    switches,
    light,
    journal,
    isStorageFull: false,
    /** What the strip shows. */
    state: device.state,
    /** How many commands have reached the cloud. */
    commandCount: () => backend.world.commands.length,
    /** The brightness levels that have reached the cloud, in their order. */
    sentLevels: () =>
      backend.world.commands.flatMap(({ changes }) =>
        changes.flatMap(({ state }) => ('level' in state ? [Number(state.level)] : [])),
      ),
    /** Called whenever the app waits for the strip. */
    onWait() {},
    /** Changes what the app reads of the strip, on which everything works. */
    report: (state: LightControlState): LightControlState => state,
    startApp,
  }

  /** A new process: only the journal is left from the one before. */
  function startApp() {
    const adapter = new LightCloudControlAdapter(
      { resolve: async (deviceId) => (deviceId === localDeviceId ? binding : null) },
      () => light,
      {
        journal: {
          ...storage,
          async setItem(key, value) {
            demandRoom()
            await storage.setItem(key, value)
          },
          async removeItem(key) {
            demandRoom()
            await storage.removeItem(key)
          },
        },
        sleep: async (delayMs) => {
          passTime(delayMs)
          strip.onWait()
        },
      },
    )
    const router = new ControlRouter()
    router.register(outOfReach)
    router.register(adapter)
    const inTurn = createQueue()
    return {
      adapter,
      /** One at a time, as everybody sends them. */
      execute: (action: string, parameters: PlainRecord = {}, assertCurrent = () => {}) =>
        inTurn(() => router.execute(commandFor(action, parameters), assertCurrent)),
      queryPending: () => adapter.queryPending(localDeviceId, () => {}),
    }
  }
  return strip
}

/** Bluetooth heard the strip a moment ago, so it's tried first. */
const outOfReach: ControlAdapter = {
  route: 'ble',
  probe: async () => ({ available: true, readiness: 'recently-seen', observedAt: Date.now() }),
  async execute() {
    throw new ControlAdapterError('connect_timeout', 'ble', 'not-started', 'connect_timeout')
  },
}

/** Also one that the app wouldn't send. */
export const commandFor = (action: string, parameters: PlainRecord = {}, deviceId = localDeviceId) =>
  ({
    operationId: randomUuid(),
    target: { deviceId },
    action,
    parameters,
    routePreference: 'auto',
    requestedAt: Date.now(),
  }) as DeviceCommand
