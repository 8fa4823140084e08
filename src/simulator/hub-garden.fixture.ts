// For tests: the hub with a real database, two simulated devices in Bluetooth range and a backend of its own.

import { onTestFinished, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { ask, startGarden } from '../../dev/cloud/garden.fixture'
import { seeded } from '../../dev/cloud/seed'
import { type ScannedPeripheral, SharedBleCentral } from '../ble'
import { createDeviceHub } from '../device-hub/create-device-hub'
import type { HubAccount, HubDependencies } from '../device-hub/hub-context'
import { createDeviceCredentialStore } from '../device-hub/runtime/credential-store'
import { createDeviceRuntime } from '../device-hub/runtime/device-runtime'
import { createDeviceRuntimeStore } from '../device-hub/runtime/device-runtime-store'
import type { LocalDevice, YardRole } from '../domain'
import { initI18nForTests } from '../i18n'
import { isTidroPin } from '../irrigation'
import { files } from '../platform/files'
import { createKeyValueStorage } from '../platform/key-value.node'
import { devicePhotoFolder } from '../platform/stored-photo'
import { openTestDatabase } from '../storage/database.fixture'
import type { LocalDatabase } from '../storage/local-database'
import { SimulatedIrrigationController } from './irrigation-controller/irrigation-controller'
import { SimulatedLightStrip } from './light-strip/light-strip'
import { SimulatedRadio } from './radio/radio'
import { finished } from './simulated-time.fixture'

export { finished }

/**
 * From the seeded people to their roles in the garden. The keys are also what `hubGarden` accepts,
 * and 'member' has the role 'user'.
 */
const roles = { owner: 'owner', member: 'user', guest: 'guest' } satisfies Record<string, YardRole>

type AppOptions = {
  /** Of another phone. */
  database?: LocalDatabase
  /** How the app reaches what outlives it. */
  through?: <Outside extends object>(outside: Outside) => Outside
  /** In place of one that is always signed in. */
  account?: HubDependencies['account']
}

/** What outlives the app: the phone's storage, the cloud, the devices. `openApp` starts it, also again. */
export async function hubGarden(who: keyof typeof roles = 'owner') {
  await initI18nForTests('en')
  const { backend, switches, signIn } = await startGarden()
  const client = await signIn(who)
  // Begins after signing in, which still runs on real timers. Only the listed functions are faked,
  // so other scheduling goes on by itself. `performance` is among them because the controller's
  // clock counts by it.
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'],
  })

  const strip = new SimulatedLightStrip()
  const controller = new SimulatedIrrigationController()
  const radio = new SimulatedRadio()
  for (const device of [strip, controller]) radio.add(device)
  const database = await openTestDatabase()
  // Held here, beneath the storage, so that `keptPins` can look at what really lies there without
  // going through the app.
  const secrets = new Map<string, string>()
  const pins = createKeyValueStorage(secrets)
  const removedFiles: string[] = []
  const journal = createKeyValueStorage()
  const accountId = seeded[who].id
  const yard = { id: seeded.yardId, role: roles[who] as YardRole, timeZone: 'Europe/Madrid' }

  // Each call builds a new central, runtime and hub over the same radio, database, PINs and
  // journal, as a restart of the app would. An app opened earlier goes on until its `stop` is
  // called or the test ends.
  async function openApp({ through = (outside) => outside, ...options }: AppOptions = {}) {
    const central = new SharedBleCentral({ manager: radio, diagnostics: { record() {} } })
    // `through` wraps the client, the database, the PINs, the journal and the files, so a test can
    // make any of them fail or hang for this one app. The radio isn't wrapped.
    const reachedClient = through(client)
    const reachedDatabase = through(options.database ?? database)
    const cloud = { isConfigured: () => true, client: () => reachedClient }
    const credentials = createDeviceCredentialStore(through(pins))
    const runtime = createDeviceRuntime(central, {
      database: async () => reachedDatabase,
      credentials,
      cloud,
      journal: through(journal),
    })
    // With `options.account` the hub reads that store instead, and `enterYard`, which changes this
    // one, doesn't reach it.
    const account = createStore<HubAccount>()(() => ({
      authStatus: 'signed-in',
      accountId,
      activeYard: yard,
      yards: [yard],
      workspaceSource: 'remote',
      refresh: async () => {},
    }))
    const runtimeStore = createDeviceRuntimeStore()
    const store = createDeviceHub({
      runtime,
      runtimeStore,
      account: options.account ?? account,
      cloud,
      credentials,
      files: through({
        list: files.list,
        async remove(path) {
          // Noted before the removal, so an attempt that then fails is in the list too. One that
          // `through` holds back never gets here.
          removedFiles.push(path)
          await files.remove(path)
        },
      }),
      createRequestId: () => crypto.randomUUID(),
      now: Date.now,
      // Runs on the faked timers, so such a wait ends only when the test moves time on.
      wait: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
    })
    const stop = store.start()
    // Stops the hub even when the test fails halfway, so its work doesn't run on into the next
    // one.
    onTestFinished(stop)
    await finished(store.getState().refreshHomeDevices())

    // The state as it is after the first refresh. It serves for calling actions; what changes
    // later has to be read through `get`.
    const hub = store.getState()
    /** What a scan finds of the device. */
    async function find(device: { id: string }): Promise<ScannedPeripheral> {
      // The scan is started first, then a simulated second passes in which the devices can be
      // heard. The result is read from the store anew, since `hub` is an older state.
      await finished(hub.startScan())
      await vi.advanceTimersByTimeAsync(1_000)
      const found = store.getState().discovered.find(({ peripheralId }) => peripheralId === device.id)
      if (!found) throw new Error('not_in_range')
      return found
    }
    const settings = { name: '', areaId: null, homeVisible: true }

    return {
      hub,
      get: store.getState,
      set: store.setState,
      subscribe: store.subscribe,
      account,
      runtime,
      runtimeStore,
      credentials,
      stop,
      // Changes only what is given: `{ role: 'guest' }` keeps the id and the time zone. Null
      // leaves no garden active. The list `yards` stays as it was.
      enterYard: (activeYard: Partial<typeof yard> | null) =>
        account.setState({ activeYard: activeYard && { ...yard, ...activeYard } }),
      find,
      async addStrip(): Promise<LocalDevice> {
        // The strip is bound in the cloud first, because the hub is given that binding when it
        // adds the device. A controller is added without one.
        const { binding: cloudBinding } = await finished(hub.bindCloudLightStrip(stripToBind()))
        return finished(hub.addDevice({ ...settings, peripheral: await find(strip), cloudBinding }))
      },
      async addController(legacyPin?: string): Promise<LocalDevice> {
        return finished(hub.addDevice({ ...settings, peripheral: await find(controller), legacyPin }))
      },
    }
  }
  return {
    backend,
    switches,
    client,
    strip,
    controller,
    radio,
    database,
    pins,
    /** The irrigation controllers' PINs that lie on the phone. */
    keptPins: () => [...secrets.values()].filter(isTidroPin),
    removedFiles,
    /** Of a controller's site. Gives the question whether it still lies on the phone. */
    async takePhoto(deviceId: string) {
      // Makes a real folder with a small file in it, whose text is no picture. The returned
      // question asks about the folder, so it turns false only when the folder itself is gone, not
      // just the file.
      const folder = `${devicePhotoFolder(deviceId)}/zones`
      await files.makeFolder(folder)
      await files.write(`${folder}/zone-1-1.jpg`, 'a valve')
      return () => files.exists(folder)
    },
    accountId,
    yard,
    openApp,
  }
}

/** The strip in range, as the add-device screen binds it before the hub adds it. */
export const stripToBind = (name = 'Hedge') =>
  ask({
    ...{ thingId: seeded.shelf.strip.thingId, macAddress: seeded.shelf.strip.macAddress },
    name,
    areaId: null,
  })
