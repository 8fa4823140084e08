// How long a garden of a thousand devices takes to load, and for how long at a stretch it keeps the screen from being
// drawn. The cloud answers at once and the database is in memory: what is measured is the app's own work.

import { createStore } from 'zustand/vanilla'
import { SharedBleCentral } from '../src/ble'
import { type CloudDeviceListItem, createDeviceQueryApi, createRequestId } from '../src/cloud'
import {
  createDeviceHub,
  createDeviceRuntime,
  type DeviceHubStore,
  type HubAccount,
  secureDeviceCredentialStore,
} from '../src/device-hub'
import type { HubCloudClient } from '../src/device-hub/cloud-access'
import { createDeviceRuntimeStore } from '../src/device-hub/runtime/device-runtime-store'
import { initI18nForTests } from '../src/i18n'
import { SimulatedRadio } from '../src/simulator/radio/radio'
import { openTestDatabase } from '../src/storage/database.fixture'
import type { LocalDatabase } from '../src/storage/local-database'
import { workedMs } from './goals'

const deviceCount = 1000

async function main() {
  await initI18nForTests('en')
  const store = createGarden(asOnPhone(await openTestDatabase()))
  store.start()
  const first = await measureLoad(store)
  // Of the nine, sorted by longest stretch, slice(4) leaves the fifth in front, the middle one;
  // its total time is simply the one that belongs to it.
  const others: Load[] = []
  for (let index = 0; index < 9; index++) others.push(await measureLoad(store))
  // One of them usually meets the clearing of the memory, which depends on all that ran before.
  const [usual = first] = others.sort((a, b) => a.longestBlockMs - b.longestBlockMs).slice(4)
  const loads = { 'for the first time': first, 'once more': usual }

  console.log(`A garden of ${deviceCount.toLocaleString('en')} devices, loaded`)
  for (const [when, { totalMs, longestBlockMs }] of Object.entries(loads)) {
    console.log(`  ${when}: ${totalMs.toFixed(0)} ms, of which ${longestBlockMs.toFixed(1)} ms at a stretch`)
  }
  process.exit()
}

type Load = { totalMs: number; longestBlockMs: number }

/**
 * A timer ticks beside the load: the processor time of this thread between two ticks is a stretch
 * in which the timer got no turn. Time spent waiting counts in neither figure.
 */
async function measureLoad(store: DeviceHubStore): Promise<Load> {
  const startedAt = workedMs()
  let longestBlockMs = 0
  let lastTurnAt = startedAt
  const turn = () => {
    const now = workedMs()
    longestBlockMs = Math.max(longestBlockMs, now - lastTurnAt)
    lastTurnAt = now
  }
  const timer = setInterval(turn, 0)
  await store.getState().refreshHomeDevices()
  // Closes the last stretch: work done after the final tick would otherwise be missed, and a load
  // without any tick would report 0 ms.
  turn()
  clearInterval(timer)

  const { devices, error } = store.getState()
  // A load that failed or stopped after some pages would look quick, so it ends the run instead of
  // giving a figure.
  if (devices.length !== deviceCount || error) throw new Error(`${devices.length} devices, ${error}`)
  return { totalMs: workedMs() - startedAt, longestBlockMs }
}

function createGarden(database: LocalDatabase): DeviceHubStore {
  const central = new SharedBleCentral({ manager: new SimulatedRadio(), diagnostics: { record() {} } })
  // The cursor is the number of the page's first device. Parsing waits for the next turn, so a due
  // timer can tick between making the text and reading it.
  const devices = createDeviceQueryApi(async ({ cursor }) => {
    const text = pageText(Number(cursor))
    await nextTurn()
    return JSON.parse(text)
  }, notAsked)
  const client = { devices, light: {} } as unknown as HubCloudClient
  const cloud = { isConfigured: () => true, client: () => client }
  const account = createStore<HubAccount>()(() => ({
    authStatus: 'signed-in',
    accountId: 'account',
    activeYard: { id: 'yard', role: 'owner', timeZone: 'Europe/Madrid' },
    yards: [{ id: 'yard', role: 'owner' }],
    workspaceSource: 'remote',
    refresh: notAsked,
  }))
  return createDeviceHub({
    runtime: createDeviceRuntime(central, { database: async () => database, cloud }),
    runtimeStore: createDeviceRuntimeStore(),
    account,
    cloud,
    credentials: secureDeviceCredentialStore,
    files: { list: notAsked, remove: notAsked },
    createRequestId,
    now: Date.now,
    wait: notAsked,
  })
}

async function notAsked(): Promise<never> {
  throw new Error('not_asked_here')
}

/**
 * An already resolved promise would not do here: its continuation runs before any timer, and the
 * whole load could look like one stretch.
 */
const nextTurn = () => new Promise((resolve) => setImmediate(resolve))

/** A phone's database works on a thread of its own, so the app goes on meanwhile. */
function asOnPhone(database: LocalDatabase): LocalDatabase {
  // Puts a turn before each call and changes nothing else. The function is called without its
  // object, so it must not rely on having one.
  const later =
    <Args extends unknown[], Result>(work: (...args: Args) => Promise<Result>) =>
    async (...args: Args): Promise<Result> => {
      await nextTurn()
      return work(...args)
    }
  return {
    ...database,
    execute: later(database.execute),
    // Statements inside a transaction do not go through the execute above, so the one handed to
    // the work is wrapped as well.
    transaction: (work) => database.transaction(({ execute }) => work({ execute: later(execute) })),
  }
}

/**
 * The device count has to be a multiple of this: pages are always full, so 1020 devices would come
 * as 1050 and the check after the load would fail.
 */
const pageSize = 50

/**
 * Start 900 gives devices 900 to 949 and the cursor "950"; start 950 makes next 1000, which is not
 * below deviceCount, so the cursor is null and the list ends.
 */
function pageText(start: number): string {
  const items = Array.from({ length: pageSize }, (_, index) => deviceItem(start + index))
  const next = start + pageSize
  return JSON.stringify({ items, warnings: [], nextCursor: next < deviceCount ? String(next) : null })
}

const deviceItem = (number: number): CloudDeviceListItem => ({
  deviceId: `device-${number}`,
  yardId: 'yard',
  areaId: null,
  name: `Strip ${number}`,
  kind: 'light-strip',
  cloudBound: true,
  bindingId: `binding-${number}`,
  thingId: `thing-${number}`,
  productKey: 'strip',
  runtimeDisplayName: 'Light strip',
  macAddress: null,
  connectionStatus: 'online',
  reachable: true,
  connectorState: null,
  lastSeenAt: null,
  stateVersion: 1,
  onOff: [{ endpointId: '1', on: true, observedAt: '2027-01-01T08:00:00Z' }],
  runtimeUpdatedAt: null,
  warnings: [],
})

void main()
