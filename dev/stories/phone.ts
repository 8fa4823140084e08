// A phone with the whole app up to its screens: the real stores, a real database, and code of its own, so that two phones
// share nothing but the backend and the devices.

import { vi } from 'vitest'
import type { DeviceHubStore } from '../../src/device-hub'
import type { SimulatedPeripheral } from '../../src/simulator/radio/peripheral'
import { seeded, seededPassword } from '../cloud/seed'
import { publishableKey } from '../cloud/server'
import type { NetworkKind } from './network'
import { onTheAir } from './on-the-air'
import { Life, time } from './simulated-time'

const minute = 60_000
/** By how much clocks are ahead: right, or wrong by minutes to a day. */
export const clockErrorsMs = [
  0,
  0,
  -7 * minute,
  10 * minute,
  -50 * minute,
  24 * 60 * minute,
  -24 * 60 * minute,
]

export type Person = 'owner' | 'member' | 'guest' | 'installer'

/** What stands in the memory of a phone's process. Loading it takes a while, so stories share it. */
export type AppCode = Awaited<ReturnType<typeof loadAppCode>>

export async function loadAppCode() {
  vi.resetModules()
  const code = {
    account: await import('../../src/state/account/corvane-store'),
    accountDeletion: await import('../../src/state/account-deletion/account-deletion'),
    askToDelete: (await import('../../src/screens/ask-to-delete')).askToDelete,
    automationTab: await import('./automation-tab'),
    ble: await import('../../src/ble'),
    clock: await import('../../src/platform/clock'),
    cloud: await import('../../src/cloud/client'),
    controllers: await import('../../src/state/controllers/controllers-store'),
    controllerSchedules: await import('../../src/state/controller-schedules/controller-schedules-store'),
    credentials: await import('../../src/device-hub/runtime/credential-store'),
    database: await import('../../src/storage/database.fixture'),
    editors: await import('./editors'),
    garden: await import('../../src/state/garden/garden-store'),
    groupRuns: await import('../../src/state/executions/group-executions-store'),
    hub: await import('../../src/device-hub/create-device-hub'),
    i18n: await import('../../src/i18n'),
    irrigationDevice: await import('../../src/screens/irrigation/device/create-tidro-device'),
    lightControl: await import('../../src/screens/light/control/light-control'),
    lightSwitches: await import('../../src/screens/scenes/light-switches'),
    localDevices: await import('../../src/storage/local-device-repository'),
    localSchedules: await import('../../src/storage/local-schedule-repository'),
    offlineWorkspaces: await import('../../src/storage/offline-workspace-repository'),
    phase: (await import('../../src/platform/app-state.node')).appState,
    network: (await import('../../src/platform/network.node')).network,
    programPreview: await import('../../src/screens/irrigation/programs/program-preview'),
    programSync: await import('../../src/screens/irrigation/programs/program-sync'),
    runningProgram: await import('../../src/screens/irrigation/programs/running-program'),
    runtime: await import('../../src/device-hub/runtime/device-runtime'),
    runtimeStore: await import('../../src/device-hub/runtime/device-runtime-store'),
    schedules: await import('../../src/state/schedules/schedules-store'),
    sceneRuns: await import('../../src/state/executions/scene-executions-store'),
    storage: await import('../../src/platform/key-value.node'),
    strips: await import('../../src/state/devices/strips'),
    supabase: await import('../../src/cloud/requests/supabase'),
    toast: await import('../../src/state/toast'),
    transport: await import('../../src/cloud/transport'),
    unifiedGroups: await import('../../src/state/unified-groups/unified-groups-store'),
    radio: await import('../../src/simulator/radio/radio'),
  }
  await code.i18n.initI18nForTests('en')
  return code
}

export type RadioOptions = {
  /** What each step on a Bluetooth link takes. */
  linkMs?: number
  isAndroid?: boolean
  /** What its link takes to open, besides the usual. */
  openingMsOf?: (device: SimulatedPeripheral) => number
}

/** The stores as the app's providers nest them. */
export type App = ReturnType<Phone['build']>

export class Phone {
  readonly code: AppCode
  /** By which its network is found. */
  readonly host: string
  readonly #radioOptions: RadioOptions
  radio!: InstanceType<AppCode['radio']['SimulatedRadio']>
  networkKind: NetworkKind = 'good'
  /** What the phone has told its user, the latest last. */
  readonly messages: string[] = []
  app!: App
  #life = new Life()
  #clockAheadMs = 0
  #stopApp = () => {}
  readonly #devices
  readonly #outOfReach = new Set<SimulatedPeripheral>()
  readonly #database
  readonly #secrets
  readonly #storage

  private constructor(
    code: AppCode,
    host: string,
    database: Awaited<ReturnType<AppCode['database']['openTestDatabase']>>,
    devices: readonly SimulatedPeripheral[],
    radioOptions: RadioOptions,
  ) {
    this.#radioOptions = radioOptions
    this.code = code
    this.host = host
    this.#devices = devices
    this.#database = database
    this.#secrets = code.storage.createKeyValueStorage()
    this.#storage = code.storage.createKeyValueStorage()
  }

  /** Signed in, with everything read. */
  static async open(
    code: AppCode,
    host: string,
    who: Person,
    devices: readonly SimulatedPeripheral[],
    { clockAheadMs, ...radioOptions }: RadioOptions & { clockAheadMs: number },
  ) {
    const phone = new Phone(code, host, await code.database.openTestDatabase(), devices, radioOptions)
    phone.setClock(clockAheadMs)
    await phone.startApp()
    const { client } = phone.app
    await phone.use(() =>
      client.auth.signInWithPassword({ email: seeded[who].email, password: seededPassword }),
    )
    await time.pass(3_000)
    return phone
  }

  /** Does something as a tap on this phone does it, and waits until it has ended. */
  async use<Result>(work: () => Promise<Result>): Promise<Result> {
    let hasEnded = false
    const end = () => {
      hasEnded = true
    }
    const result = this.#life.live(work)
    result.then(end, end)
    for (let waitedMs = 0; !hasEnded && waitedMs < 300_000; waitedMs += 50) await time.pass(50)
    if (!hasEnded) throw new Error('never_ended')
    return result
  }

  /** What the work begins belongs to this phone. */
  live<Result>(work: () => Result): Result {
    return this.#life.live(work)
  }

  /** Begins something on this phone and lets it go on by itself. */
  begin(work: () => unknown) {
    this.#life.live(() => void Promise.resolve(work()).catch(() => {}))
  }

  setNetwork(kind: NetworkKind) {
    this.networkKind = kind
    this.begin(() => this.code.network.change(kind !== 'none'))
  }

  /** The user goes near a device, or far away from it. */
  carry(device: SimulatedPeripheral, isNear: boolean) {
    this.#outOfReach[isNear ? 'delete' : 'add'](device)
    if (isNear) this.radio.add(device)
    else this.radio.remove(device.id)
  }

  /** Somebody sets its clock, right or wrong. */
  setClock(aheadMs: number) {
    this.#clockAheadMs = aheadMs
    this.#life.clockAheadMs = aheadMs
  }

  /** The user puts it into a pocket: nothing runs until they take it out again. */
  sleep() {
    this.begin(() => this.code.phase.change('background'))
    this.#life.sleep()
  }

  get isAsleep() {
    return this.#life.isAsleep
  }

  wake() {
    if (!this.isAsleep) return
    this.#life.wake()
    this.begin(() => this.code.phase.change('active'))
  }

  /** The user looks away and back, which reads everything anew. */
  async visit() {
    this.begin(() => this.code.phase.change('background'))
    await time.pass(100)
    this.begin(() => this.code.phase.change('active'))
    await time.pass(5_000)
  }

  /** The app ends at once, whatever it was doing, and is opened again. */
  async restart() {
    this.end()
    this.code.phase.change('active')
    await this.startApp()
    await time.pass(1_000)
  }

  end() {
    // What the app's code remembers for all its stores would go on growing with every story.
    this.#life.live(this.#stopApp)
    this.#life.end()
    void this.radio.destroy()
  }

  /** For good. The next story begins with the same code, and the next test may find it in memory. */
  putAway() {
    this.end()
    this.code.phase.change('active')
    this.code.network.change(true)
  }

  async startApp() {
    this.#life = new Life()
    this.#life.clockAheadMs = this.#clockAheadMs
    // What the last app left open on it is gone.
    const { linkMs = 10, isAndroid = false, openingMsOf } = this.#radioOptions
    const radio = new this.code.radio.SimulatedRadio({ latencyMs: linkMs, linksInTurn: isAndroid })
    if (openingMsOf) {
      radio.faults = this.#devices.map((device) => ({
        ...({ at: 'connect', deviceId: device.id } as const),
        effect: { delayMs: openingMsOf(device) },
      }))
    }
    for (const device of this.#devices) if (!this.#outOfReach.has(device)) radio.add(device)
    this.radio = radio
    this.app = this.#life.live(() => this.build())
    this.#stopApp = this.#life.live(() => this.app.start())
    await time.settle()
  }

  build() {
    const { code, radio } = this
    const database = async () => this.#database
    const url = `http://${this.host}`
    const client = code.cloud.createCorvaneClient(
      code.transport.createSupabaseTransport(
        code.supabase.createSupabaseClient({ url, publishableKey, secrets: this.#secrets }),
      ),
    )
    const cloud = { isConfigured: () => true, client: () => client }
    const credentials = code.credentials.createDeviceCredentialStore(this.#secrets)
    const central = new code.ble.SharedBleCentral({
      manager: onTheAir(radio, this.#life),
      diagnostics: { record() {} },
      ...(this.#radioOptions.isAndroid && { platform: 'android' }),
    })
    const runtime = code.runtime.createDeviceRuntime(central, {
      database,
      credentials,
      cloud,
      journal: this.#storage,
    })
    const runtimeStore = code.runtimeStore.createDeviceRuntimeStore()
    const localDevices = new code.localDevices.LocalDeviceRepository(database)
    const schedules = new code.localSchedules.LocalScheduleRepository(database)

    const account = code.account.createCorvaneStore({
      isConfigured: true,
      getClient: () => client,
      storage: this.#storage,
      offlineWorkspaces: new code.offlineWorkspaces.OfflineWorkspaceRepository(database),
    })
    const toasts = code.toast.createToastStore()
    const garden = code.garden.createGardenStore({ account, toasts, schedules })
    const hub: DeviceHubStore = code.hub.createDeviceHub({
      runtime,
      runtimeStore,
      account,
      cloud,
      credentials,
      files: { list: async () => [], remove: async () => {} },
      createRequestId: () => crypto.randomUUID(),
      now: code.clock.steadyNow,
      wait: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
    })
    const accountDeletion = code.accountDeletion.createAccountDeletion({
      ...{ account, cloud: () => client, storage: this.#storage },
      forgetAccount: (accountId) => hub.getState().forgetAccount(accountId),
    })
    const controllers = code.controllers.createControllersStore({ account, hub, cloud, localDevices })
    const unifiedGroups = code.unifiedGroups.createUnifiedGroupsStore({ account, controllers })
    const controllerSchedules = code.controllerSchedules.createControllerSchedulesStore({
      account,
      controllers,
      cloud,
    })
    const gardenSchedules = code.schedules.createSchedulesStore({ account, garden, hub, controllerSchedules })
    const sceneRuns = code.sceneRuns.createSceneExecutionsStore({ account, devices: hub })
    const groupRuns = code.groupRuns.createGroupExecutionsStore({
      account,
      devices: hub,
      unifiedGroups,
      controllers,
    })
    toasts.subscribe(({ toast }, before) => {
      if (toast && toast !== before.toast) this.messages.push(toast.text)
    })
    const stores = {
      account,
      garden,
      hub,
      controllers,
      controllerSchedules,
      gardenSchedules,
      sceneRuns,
      groupRuns,
      accountDeletion,
    }
    return {
      ...stores,
      client,
      runtime,
      runtimeStore,
      schedules,
      toasts,
      start() {
        const stops = [code.clock.startClock(), ...Object.values(stores).map((store) => store.start())]
        return () => {
          for (const stop of stops) stop()
          central.detachAppState()
        }
      },
    }
  }
}
