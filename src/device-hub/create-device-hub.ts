// Puts the hub together and keeps it in the yard that the account has open.

import { createStore, type StoreApi } from 'zustand/vanilla'
import { isBackendOutOfReach } from '../cloud'
import { createMobileStripCloud } from '../cloud-control'
import { WorkspaceScopeGeneration } from '../device-control'
import { askWhileMissing, noteNetworkReturn, winterPauseMs } from '../platform/ask-again'
import { trueNow } from '../platform/clock'
import { network } from '../platform/network'
import type { DeviceHub, DeviceHubOperations, DeviceHubValues } from './hub'
import { createHubBase, type HubContext, type HubDependencies } from './hub-context'
import { createInventory, type HubInventory } from './inventory/create-inventory'
import { createNeededLinks } from './needed-links'
import { wireObservations } from './observation-wiring'
import { createCloudPowerSteps } from './operations/cloud-power-steps'
import { createCloudQueries } from './operations/cloud-queries'
import { createConnectOperations } from './operations/connecting'
import { createExecuteOperation } from './operations/execute'
import { createLightScheduleOperations } from './operations/light-schedules'
import {
  clearLeftovers,
  createOnboardingOperations,
  recoverInterruptedOnboarding,
} from './operations/onboarding/onboarding'
import { createPinOperations } from './operations/pin'
import { createRemovalOperations } from './operations/removal'
import { createAppSceneOperations } from './operations/runs/app-scenes'
import { createLightGroupOperations } from './operations/runs/light-groups'
import { createScanOperations } from './operations/scanning'
import { createSettingsOperations } from './operations/settings'
import { untilTold } from './operations/unclear-ends'
import { orderDiscoveredPeripherals } from './runtime/device-runtime-store'
import { followAccount, workspaceOf } from './scope-keeper'
import { createWishes, deviceOf } from './wishes'

export type DeviceHubStore = StoreApi<DeviceHub> & {
  /** Follows the account and the devices from here on. Gives the function that ends it. */
  start(): () => void
}

/**
 * Serves twice: as the state before anything is read, and as what `clear` writes back when the
 * account or yard changes. A value added here is therefore wiped with every such change, unless
 * `clear` carries it over by name.
 */
const emptyHubValues: DeviceHubValues = {
  devices: [],
  cloudDevices: [],
  cloudDeviceDetails: {},
  cloudDeviceDetailLoading: {},
  cloudDeviceWarnings: [],
  cloudDevicesHasMore: false,
  loadingMoreCloudDevices: false,
  bleBindings: {},
  cloudPresence: {},
  cloudPower: {},
  cloudPowerObservedAt: {},
  openWishes: {},
  accountHardwareIds: [],
  yardIdsByHardwareId: {},
  deviceStateSnapshots: {},
  lightGroups: [],
  lightGroupMode: 'cloud',
  cloudScenes: [],
  discovered: [],
  scanState: 'stopped',
  loading: false,
  error: null,
  scanError: null,
  isCloudSilent: false,
  isBluetoothOff: false,
}

export function createDeviceHub(dependencies: HubDependencies): DeviceHubStore {
  const scopes = new WorkspaceScopeGeneration()
  // The operations follow in a moment: they need the store themselves.
  const store = createStore<DeviceHub>()(() => emptyHubValues as DeviceHub)
  // The order matters: the inventory and the links are built on the base, and the steps for cloud
  // power on all three together.
  const base = createHubBase(dependencies, scopes, store)
  const inventory = createInventory(base)
  const links = createNeededLinks(base)
  const context = { ...base, inventory, links }
  const hub: HubContext = { ...context, cloudPower: createCloudPowerSteps(context) }

  // The wishes hold no state of the hub themselves: they report the open ones through `hub.set`,
  // and where an end is unclear they wait with `untilTold`.
  const wishes = createWishes(
    hub.now,
    (openWishes) => hub.set({ openWishes }),
    (keys, isAwaited) => untilTold(hub, keys, isAwaited),
  )

  hub.runtime.ensureRuntimeRegistered()
  // Whoever is drawn inside the hub may use it before it's started.
  scopes.update(workspaceOf(hub.account.getState()))
  // setState merges, so the empty values stay beside the operations. Only from here on does the
  // store hold what its type promised when it was created.
  store.setState({
    ...createOperations(hub, inventory),
    ask(keys, wished, work) {
      const ask = () => wishes.ask(keys, wished, work)
      // Keys that name the same device collapse in the set. Two keys of one strip leave `others`
      // empty, so the link is kept for the whole press; keys of two devices go straight to the
      // wishes.
      const [deviceId = '', ...others] = new Set(keys.map(deviceOf))
      // Several devices get their links one after the other.
      return others.length > 0 ? ask() : links.keep([deviceId], 'press', ask)
    },
    needLink: links.needLink,
    loading: scopes.key() !== null,
  })

  function start() {
    // Whether Bluetooth is off concerns the phone and outlives a change of yard. Silence of the
    // cloud is carried over only while something is loading; with `loading` false it falls back to
    // false.
    const clear = ({ loading }: Pick<DeviceHubValues, 'loading'>) => {
      inventory.reset()
      wishes.forget()
      const { isBluetoothOff, isCloudSilent } = hub.get()
      hub.set({ ...emptyHubValues, loading, isBluetoothOff, isCloudSilent: loading && isCloudSilent })
    }
    // Nobody waits for this, and a failure is dropped: the hub has to start either way.
    clearLeftovers(hub).catch(() => {})
    // The old yard is cleared through `clear`, the new one is read by the callback. An onboarding
    // that was cut short is taken up here only for another yard, not when the same one is merely
    // read again.
    const stopFollowingAccount = followAccount(hub, clear, (isOtherYard) => {
      void hub.get().refreshHomeDevices()
      if (isOtherYard) void recoverInterruptedOnboarding(hub)
    })
    const stopFollowingDevices = followDevices(hub)
    const stopAsking = askWhileListsAreMissing(hub, inventory)
    const stopFollowingLinks = links.follow()
    // Ends everything in the reverse order of its start.
    return () => {
      stopFollowingLinks()
      stopAsking()
      stopFollowingDevices()
      stopFollowingAccount()
    }
  }
  return { ...store, start }
}

const createOperations = (
  hub: HubContext,
  inventory: HubInventory,
): Omit<DeviceHubOperations, 'ask' | 'needLink'> => ({
  refreshHomeDeviceList: () => inventory.refresh('list', { mustBegin: true }),
  refreshHomeDevices: () => inventory.refresh('home'),
  refreshDevices: () => inventory.refreshAfterChange(),
  loadMoreCloudDevices: () => inventory.loadMoreCloudDevices(),
  // The scope is captured at the moment of the call, so the removal is forgotten in the yard that
  // was open then.
  forgetRemoval: (cloudDeviceId) => inventory.forgetRemoval(hub.scopes.capture(), cloudDeviceId),
  // Null for an unknown device as well as for one of another kind.
  getTidroSession(deviceId) {
    const device = hub.get().devices.find(({ id }) => id === deviceId)
    return device?.kind === 'irrigation-controller' ? hub.runtime.tidroSessions.get(deviceId) : null
  },
  // Light sessions are kept by the locator of the peripheral, not by the device's id. A strip
  // without a Bluetooth binding has no locator and gives null.
  getLightSession(deviceId) {
    const locator = hub.get().bleBindings[deviceId]?.peripheralLocator
    return locator ? hub.runtime.lightRuntime.get(locator) : null
  },
  stripCloud: createMobileStripCloud({
    client: hub.cloud.client,
    // Called through the object, as a bare method reference would lose its `this`.
    capture: () => hub.scopes.capture(),
    confirm: (scope) => hub.scopes.confirm(scope),
    binding: hub.runtime.resolveLightCloudBinding,
    requestId: hub.createRequestId,
  }),
  ...createScanOperations(hub),
  ...createExecuteOperation(hub),
  ...createCloudQueries(hub),
  ...createConnectOperations(hub),
  ...createOnboardingOperations(hub),
  ...createPinOperations(hub),
  ...createRemovalOperations(hub),
  ...createSettingsOperations(hub),
  ...createLightGroupOperations(hub),
  ...createAppSceneOperations(hub),
  ...createLightScheduleOperations(hub),
})

/** Gives the function that ends it. */
function followDevices(hub: HubContext): () => void {
  // Carries news from the runtime, the radio, the app's state and the network into the hub's
  // state. Each entry of `stops` ends one subscription, so whatever is added here has to give back
  // such a function.
  const { runtime, runtimeStore, get, set } = hub
  const stops = [
    runtimeStore.subscribe(({ discovered, scanState }, before) => {
      // The runtime store tells of every change in it, whichever field it was. Comparing with the
      // state before keeps the hub's subscribers from being woken for nothing.
      if (scanState !== before.scanState) set({ scanState })
      if (discovered !== before.discovered) set({ discovered: orderDiscoveredPeripherals(discovered) })
    }),
    runtime.central.followBluetooth((isBluetoothOff) => {
      if (isBluetoothOff !== get().isBluetoothOff) set({ isBluetoothOff })
    }),
    runtime.central.subscribeSessions((session) => runtimeStore.getState().updateSession(session)),
    runtime.stateAggregator.subscribe((observation) => {
      const snapshot = { observation, updatedAt: trueNow() }
      // A new map is made for each observation, so that whoever compares references notices it.
      // The latest observation of a device replaces the one before.
      set({ deviceStateSnapshots: { ...get().deviceStateSnapshots, [observation.deviceId]: snapshot } })
    }),
    wireObservations(hub),
    hub.subscribe((now, before) => {
      // Before the first list, what is shown is what was kept.
      const isNews = now.cloudPower !== before.cloudPower && now.cloudDevices.length > 0
      if (isNews) void keepCloudPower(hub, now, before)
    }),
    runtime.central.registerAppStateHook((appState) => {
      // Going to the background changes nothing here; the rest is for the return only.
      if (appState !== 'active') return
      hub.unheardStrips.clear()
      void recoverInterruptedOnboarding(hub)
      void get().refreshConnectedLightStates()
      void hub.inventory.refreshAnew()
    }),
    // Whatever others have done meanwhile, and what became of the last press, is known in the cloud only.
    network.onReturn(() => void hub.inventory.refreshAnew()),
    // Until somebody asks the cloud in vain, everything in it counts as connected.
    network.onLoss(() => void hub.inventory.refreshAnew({ isQuiet: true })),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** The next start may be without a network. */
async function keepCloudPower({ runtime }: HubContext, now: DeviceHubValues, before: DeviceHubValues) {
  // Keeps strips whose power is known and has news, be it only the time. A strip that goes from
  // off at 10:00 to off at 10:05 is saved again, while one with the same power and time is left
  // out.
  const news = now.devices.flatMap(({ id, kind }) => {
    const on = now.cloudPower[id] ?? null
    const observedAt = now.cloudPowerObservedAt[id] ?? null
    const isKnown = on === before.cloudPower[id] && observedAt === before.cloudPowerObservedAt[id]
    return kind !== 'light-strip' || on === null || isKnown ? [] : [{ deviceId: id, on, observedAt }]
  })
  // A failed save costs only what the next start could have shown; the present state isn't
  // touched.
  await runtime.localDevices.saveCloudPower(news).catch(() => {})
}

/** What is asked meanwhile shows nowhere; only its answer does. */
function askWhileListsAreMissing(hub: HubContext, inventory: HubInventory): () => void {
  const { account, get, subscribe } = hub
  // While the cloud is silent a small question goes first, and the whole garden is read only once
  // that got through. With an error but no silence the reading starts right away.
  async function ask() {
    if (get().isCloudSilent && (await isStillSilent(hub))) return
    await inventory.refresh('home', { isQuiet: true })
  }
  // The two loops don't exclude each other: with an error standing and a device offline, both ask,
  // the first for the whole garden and the second for the list.
  const ends = [
    askWhileMissing(
      { getState: get, subscribe },
      ({ isCloudSilent, error }) => isCloudSilent || error !== null,
      ask,
    ),
    // Whoever has plugged in a device again waits for it wherever it's shown.
    askWhileMissing(
      { getState: get, subscribe },
      ({ isCloudSilent, cloudPresence }) =>
        !isCloudSilent && Object.values(cloudPresence).includes('offline'),
      () => inventory.refresh('list', { isQuiet: true }),
      winterPauseMs,
    ),
    subscribe((now, before) => {
      // Passes only at the step from silent to heard. What was held against the cloud is then
      // dropped, and the account, which may have missed its own answers, is read again.
      if (!before.isCloudSilent || now.isCloudSilent) return
      hub.stripCommands.areUnanswered = false
      noteNetworkReturn()
      void account.getState().refresh()
    }),
  ]
  return () => {
    for (const end of ends) end()
  }
}

/** Asks for little: whoever changes something waits for the lists that are being read. */
async function isStillSilent({ cloud, createRequestId, visitYard }: HubContext): Promise<boolean> {
  // Without an open yard, or with a backend that lacks the family, the question is undefined.
  // allSettled counts that as fulfilled, so the cloud isn't taken for silent and the full reading
  // goes ahead.
  const yardId = visitYard()?.scope.yardId
  const { yards, devices } = cloud.client()
  const questions = [
    yards?.list(),
    yardId && devices?.listByYard({ yardId, limit: 1, requestId: createRequestId() }),
  ]
  const answers = await Promise.allSettled(questions)
  // One answer is enough to end the silence. A refusal counts as an answer too, as long as it
  // isn't the kind that says the backend is out of reach.
  return answers.every((answer) => answer.status === 'rejected' && isBackendOutOfReach(answer.reason))
}
