// One service of the backend fails while all that pages rest on is open: it is asked a few times, ever less often, and
// whatever it has to tell comes by itself soon after it is back.

import { expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { seedGardenInUse } from '../../dev/cloud/garden-in-use'
import { seeded } from '../../dev/cloud/seed'
import type { Fault } from '../../dev/cloud/switches'
import { askWhileMissing } from '../platform/ask-again'
import { createKeyValueStorage } from '../platform/key-value.node'
import { hubGarden } from '../simulator/hub-garden.fixture'
import { createCorvaneStore } from '../state/account/corvane-store'
import { createControllerSchedulesStore } from '../state/controller-schedules/controller-schedules-store'
import { refreshSwitchableGroups } from '../state/controllers'
import { createControllersStore } from '../state/controllers/controllers-store'
import { createEmptyYardWorkspace } from '../state/garden'
import { createLightScheduleCopies } from '../state/schedules/light-schedule-copies'
import { OfflineWorkspaceRepository } from '../storage/offline-workspace-repository'
import { followDetail } from './controller/device/controller-detail'
import { createLightingMemory } from './controller/lamp/lighting-memory'
import { createLightControl } from './light/control/light-control'
import { createCloudStrip } from './light-controls/effects/cloud-strip'
import { createEffectList } from './light-controls/effects/effect-list'

const { controllerId, yardId } = seeded
const [lightId] = seeded.stripIds

/** Counts requests by service, and lets simulated time pass only while no answer is on its way. */
function watchRequests() {
  // The counts can be cleared between the parts of a test, while the number of requests under way
  // lives on by itself. A request that spans a clearing is therefore still waited for.
  const counts = new Map<string, number>()
  let underWay = 0
  const send = globalThis.fetch
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    // The service is the last part of the path, so /x/device-list-v1 is counted as device-list-v1,
    // whatever the query says.
    const service = new URL(String(input)).pathname.split('/').at(-1) ?? ''
    counts.set(service, (counts.get(service) ?? 0) + 1)
    underWay += 1
    try {
      const response = await send(input, init)
      // The body of a copy is read to its end, so a request counts as under way until all of its
      // answer is there. The caller can still read the original.
      await response.clone().text()
      return response
    } finally {
      // Also reached when the request fails; otherwise a dropped one would hold up untilAnswered
      // for good.
      underWay -= 1
    }
  })
  onTestFinished(() => spy.mockRestore())

  // An answer often leads to the next request a few turns later, so one quiet moment isn't enough.
  // Five turns in a row must pass without a request under way, and a new one starts the count
  // again.
  async function untilAnswered() {
    let quietTurns = 0
    while (quietTurns < 5) {
      await new Promise((resolve) => setImmediate(resolve))
      await vi.advanceTimersByTimeAsync(0)
      quietTurns = underWay === 0 ? quietTurns + 1 : 0
    }
  }
  return {
    countOf: (service: string) => counts.get(service) ?? 0,
    forget: () => counts.clear(),
    services: () => [...counts.keys()].sort(),
    // Each second is four steps of 250 ms, so pass(15) takes 60 steps. Answers are waited for
    // before each step, which keeps the simulated clock from running ahead of real input and
    // output.
    async pass(seconds: number) {
      for (let step = 0; step < seconds * 4; step += 1) {
        await untilAnswered()
        await vi.advanceTimersByTimeAsync(250)
      }
      await untilAnswered()
    },
  }
}

/** A phone whose owner has signed in, with all that home rests on. */
async function openApp(fault: [service: string, Fault] | null = null) {
  const garden = await hubGarden()
  const { lightGroups, scenes, stripSchedules, controllers: inUse } = seedGardenInUse(Date.now())
  // The backend gets its content before the app opens, so the first answers already hold it.
  Object.assign(garden.backend.world, { lightGroups, scenes, stripSchedules, controllers: inUse })
  const { client, database, switches } = garden
  // The spy has to be in place before the stores start, or their first requests would go
  // uncounted. The fault is set before them too, so that even the first request meets it.
  const requests = watchRequests()
  if (fault) switches.faults.set(...fault)

  const account = createCorvaneStore({
    isConfigured: true,
    getClient: () => client,
    storage: createKeyValueStorage(),
    offlineWorkspaces: new OfflineWorkspaceRepository(async () => database),
  })
  onTestFinished(account.start())
  const { get: getHub, subscribe, runtime, runtimeStore } = await garden.openApp({ account })
  const hub = { getState: getHub, subscribe }
  const cloud = { isConfigured: () => true, client: () => client }
  const controllers = createControllersStore({ account, hub, cloud, localDevices: runtime.localDevices })
  onTestFinished(controllers.start())
  const schedules = createControllerSchedulesStore({ account, controllers, cloud })
  onTestFinished(schedules.start())

  // Home asks for the groups of each controller as soon as it's there.
  let knownIds = ''
  const readGroups = () => {
    const ids = controllers.getState().devices.map(({ id }) => id)
    // This runs on every change of the store, but asks again only when the list of ids differs.
    if (ids.join() === knownIds) return
    // Noted before asking, so a change of the store caused by the asking itself finds the same
    // list and ends there.
    knownIds = ids.join()
    for (const id of ids) refreshSwitchableGroups(controllers, id).catch(() => {})
  }
  onTestFinished(controllers.subscribe(readGroups))

  return {
    account,
    hub,
    controllers,
    localDevices: runtime.localDevices,
    schedules,
    requests,
    runtimeStore,
    switches,
    // The states are read anew on each call. A part counts as there only when it has its content
    // and no error, so an empty list without an error is still missing.
    checks() {
      const { error, profile, workspaceSource } = account.getState()
      const { error: hubError, cloudScenes, lightGroups: groups, isCloudSilent } = hub.getState()
      const controller = controllers.getState().find(controllerId)
      return {
        account: error === null && profile !== null && workspaceSource === 'remote',
        hub: hubError === null && !isCloudSilent && cloudScenes.length > 0 && groups.length > 0,
        controllers: controllers.getState().error === null && controller?.groups.length === 1,
        lamps: controller?.endpoints.length === 2,
        schedules: schedules.getState().errors.size === 0 && schedules.getState().snapshots.size === 1,
      }
    },
  }
}

type App = Awaited<ReturnType<typeof openApp>>

/** Home once more, the pages of a strip, a controller and one of its lamps, and all schedules, as somebody comes to them. */
function openPages({ account, hub, controllers, schedules, runtimeStore }: App) {
  const visit = new AbortController()
  const { signal } = visit
  void hub.getState().refreshHomeDevices()
  void schedules
    .getState()
    .refresh()
    .catch(() => {})

  const { refreshGroups, readLastLighting, readSavedLighting } = controllers.getState()
  followDetail(controllers, controllerId, { signal })
  refreshGroups(controllerId).catch(() => {})
  const target = { kind: 'child', childDeviceId: seeded.lampIds[0] } as const
  const memory = createLightingMemory({
    controllerId,
    target,
    defaults: { mode: 'single', colors: [{ hue: 0, saturation: 100 }], brightness: 50, speed: 60 },
    calls: () => ({ readLastLighting, readSavedLighting }),
    askAboutBoth: async () => null,
  })
  void memory.load()

  const strip = createLightControl({
    lightId,
    hub,
    sessions: runtimeStore,
    garden: createStore(() => ({ canControl: true })),
    notify: () => {},
    reportError: () => {},
    // The strip is told that its visitor stays and that the garden is the same, so no answer is
    // thrown away for those reasons.
    keepWatch: () => () => true,
    watchGarden: () => () => true,
    storage: createKeyValueStorage(),
  })
  const close = strip.open()
  const leave = strip.focus()
  const cloudStrip = createCloudStrip(hub.getState)
  cloudStrip.open(lightId, true, signal)
  const effects = createEffectList()
  const library = hub.getState().stripCloud
  void effects.open({ library, scopeKey: 'here', accountId: null, yardId, signal })

  const garden = createStore(() => ({
    activeYardId: yardId,
    activeYard: createEmptyYardWorkspace(),
    changeSchedules: async () => {},
  }))
  const copies = createLightScheduleCopies({ account, garden, hub })
  void copies.renew(() => true)

  // The three askWhileMissing entries ask again for as long as their store reports a failure. What
  // they return is called at the end like the other closers.
  const ends = [
    () => visit.abort(),
    close,
    leave,
    askWhileMissing(memory, ({ status }) => status === 'error', memory.load),
    askWhileMissing(effects.store, ({ hasFailed }) => hasFailed, effects.reload),
    askWhileMissing(
      copies,
      ({ readErrors }) => Object.keys(readErrors).length > 0,
      () => copies.renewUnread(() => true),
    ),
  ]
  onTestFinished(() => {
    for (const end of ends) end()
  })
  return {
    checks: () => ({
      lighting: memory.getState().status === 'ready',
      strip: strip.store.getState().cloudFailure === null && strip.store.getState().cloudState !== null,
      detail: hub.getState().cloudDeviceDetails[lightId] !== undefined,
      ownEffects: effects.store.getState().isLoaded && !effects.store.getState().hasFailed,
      stripState: cloudStrip.store.getState().state !== null,
      stripSchedules: Object.keys(copies.getState().readErrors).length === 0,
    }),
  }
}

type Checks = Record<string, boolean>
const missingIn = (checks: Checks) => Object.keys(checks).filter((name) => !checks[name])

/** Lets the service fail for minutes, and then gives what is still missing three quarters of a minute after it's back. */
async function outlast(service: string, { requests, switches }: App, checks: () => Checks, atMost = 6) {
  await requests.pass(15)
  const first = requests.countOf(service)
  // Without a single request the test would prove nothing about asking again.
  expect(first).toBeGreaterThan(0)
  expect(first).toBeLessThanOrEqual(atMost)
  await requests.pass(45)
  requests.forget()
  await requests.pass(60)
  // A minute has four times 15 seconds, so this compares averages: after 6 requests at first,
  // fewer than 12 may follow in the whole minute.
  expect(requests.countOf(service) / 4).toBeLessThan(first / 2)
  // Something has to be missing during the fault, or the last check would pass without any
  // recovery.
  expect(missingIn(checks())).not.toEqual([])
  switches.faults.clear()
  await requests.pass(45)
  expect(missingIn(checks())).toEqual([])
}

const ofTheAccount = [
  'areas',
  'get_account_capabilities_v1',
  'list_yard_members_v1',
  'list_yards_v1',
  'ownership-handover-v1',
  'profiles',
]
const ofHome = [
  'app-scenes-v1',
  'controller-groups-v1',
  'controller-schedule-v1',
  'device-list-v1',
  'light-groups-v1',
]
const ofPages = [
  'controller-command-v1',
  'controller-query-v1',
  'device-detail-v1',
  'light-command-v1',
  'light-effects-v1',
  'light-schedule-v1',
]

// Keeps the three lists complete. They have to match exactly what is asked for on a start and on
// all pages, so a new service fails here until it is listed, and one no longer asked for until it
// is removed.
test('every service that is asked without a tap is among those that fail here', async () => {
  const app = await openApp()
  await app.requests.pass(5)
  const pages = openPages(app)
  await app.requests.pass(5)
  expect(missingIn({ ...app.checks(), ...pages.checks() })).toEqual([])
  const asked = app.requests.services().filter((service) => service !== 'user')
  expect(asked).toEqual([...ofTheAccount, ...ofHome, ...ofPages].sort())
})

// Eleven services with two faults each make 22 cases. The fault is there from the start, and pages
// aren't opened.
test.each(
  [...ofTheAccount, ...ofHome].flatMap((service) =>
    (['unavailable', 'refused'] as const).map((fault) => ({ service, fault })),
  ),
)('an app starts while $service is $fault', async ({ service, fault }) => {
  const app = await openApp([service, fault])
  await outlast(service, app, app.checks)
})

test('somebody has several gardens, and is refused the same for each', async () => {
  const app = await openApp()
  await app.requests.pass(5)
  // The promise is awaited only after simulated time has passed, since nothing else moves the
  // clock that it may depend on.
  const adding = app.account.getState().createYard({ name: 'Allotment', timeZone: 'Europe/Berlin' })
  await app.requests.pass(5)
  await adding
  app.requests.forget()
  app.switches.faults.set('ownership-handover-v1', 'refused')
  void app.account.getState().refresh()
  // Only the account is checked, as no pages are open. Twelve requests are allowed instead of six,
  // because the service is asked for more than one garden.
  await outlast('ownership-handover-v1', app, () => ({ account: app.checks().account }), 12)
})

test.each(
  [...ofHome, ...ofPages].flatMap((service) =>
    (['unavailable', 'dropped', 'token-expired'] as const).map((fault) => ({ service, fault })),
  ),
)('somebody comes to pages while $service is $fault', async ({ service, fault }) => {
  const app = await openApp()
  await app.requests.pass(5)
  // The start worked and its requests are forgotten, so that outlast counts only those made under
  // the fault.
  app.requests.forget()
  app.switches.faults.set(service, fault)
  const pages = openPages(app)
  await outlast(service, app, () => ({ ...app.checks(), ...pages.checks() }))
})

test('somebody comes back after an hour, and the session can’t be renewed', async () => {
  const app = await openApp()
  await app.requests.pass(5)
  app.requests.forget()
  app.switches.faults.set('token', 'unavailable')
  // This sets the clock an hour ahead without running the timers in between. To the app the hour
  // is simply gone, as after a long sleep of the phone.
  vi.setSystemTime(Date.now() + 3_600_000)
  const pages = openPages(app)
  // Whoever asks for anything tries to renew it.
  await outlast('token', app, () => ({ ...app.checks(), ...pages.checks() }), 8)
})

test('what stays away for the winter is asked for every few minutes', async () => {
  const { controllers, hub, requests, switches } = await openApp()
  await requests.pass(5)
  const visit = new AbortController()
  onTestFinished(() => visit.abort())
  for (const id of [lightId, seeded.lampIds[0]]) switches.offlineDeviceIds.add(id)
  await hub.getState().refreshHomeDevices()
  followDetail(controllers, controllerId, { signal: visit.signal })
  // The first 900 seconds aren't counted; they let the waits between requests grow to their full
  // length. In the next 900, three requests for each service mean about one every five minutes.
  await requests.pass(900)
  requests.forget()
  await requests.pass(900)
  const counts = ['device-list-v1', 'controller-query-v1'].map(requests.countOf)
  expect(counts).toEqual([3, 3])
})

test.each([
  { part: 'controller', deviceId: controllerId },
  { part: 'lamp', deviceId: seeded.lampIds[0] },
])('a $part that is back shows so on the page that somebody has open', async ({ deviceId }) => {
  const app = await openApp()
  await app.requests.pass(5)
  const visit = new AbortController()
  onTestFinished(() => visit.abort())
  // Follows the first lamp's connection in both cases, so with the controller offline its lamp has
  // to show as offline too.
  const connection = () => app.controllers.getState().find(controllerId)?.endpoints[0]?.cloud?.online
  app.switches.offlineDeviceIds.add(deviceId)
  await app.controllers.getState().refreshDetail(controllerId)
  followDetail(app.controllers, controllerId, { signal: visit.signal, onlyWhenMissing: true })
  // A whole minute goes by offline before the return, so the page has to notice it by asking
  // again, not with its first request.
  await app.requests.pass(60)
  expect(connection()).toBe('offline')
  app.switches.offlineDeviceIds.clear()
  await app.requests.pass(45)
  expect(connection()).toBe('online')

  app.requests.forget()
  await app.requests.pass(120)
  // Once the lamp is online nothing is missing, and onlyWhenMissing then has to keep the page from
  // asking at all for two minutes.
  expect(app.requests.countOf('controller-query-v1')).toBe(0)
})

test('a phone that can’t store anything tries it a few times, and asks nobody else for it', async () => {
  const app = await openApp()
  await app.requests.pass(5)
  const full = async () => {
    throw new Error('database_full')
  }
  // Only storing a device fails; the backend goes on answering. The failure reaches whoever asked
  // for the detail, as the rejection below shows.
  const storing = vi.spyOn(app.localDevices, 'syncCloudDevice').mockImplementation(full)
  onTestFinished(() => storing.mockRestore())
  const reading = app.controllers.getState().refreshDetail(controllerId)
  await expect(reading).rejects.toThrow('database_full')
  app.requests.forget()
  await app.requests.pass(15)
  // The calls since the mock was set are counted, the one from the read above included. The
  // requests were forgotten after that read, so an empty list means that further tries repeat only
  // the storing.
  expect(storing.mock.calls.length).toBeLessThanOrEqual(6)
  expect(app.requests.services()).toEqual([])
  storing.mockRestore()
  await app.requests.pass(45)
  expect(missingIn(app.checks())).toEqual([])
})

test('after minutes without any answer all comes at once, as soon as one question is answered', async () => {
  const app = await openApp()
  await app.requests.pass(5)
  // The star stands for every service, so for three minutes nothing is answered and all waits
  // between requests grow.
  app.switches.faults.set('*', 'dropped')
  const pages = openPages(app)
  await app.requests.pass(180)
  app.switches.faults.clear()
  app.requests.forget()
  // Moves on second by second to the first device list request after the return. The two seconds
  // that follow are too short for each part to sit out its own long wait, so that one answer has
  // to set off the others.
  while (app.requests.countOf('device-list-v1') === 0) await app.requests.pass(1)
  await app.requests.pass(2)
  expect(missingIn({ ...app.checks(), ...pages.checks() })).toEqual([])
})
