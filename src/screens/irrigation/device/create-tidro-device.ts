// Ties one controller's screens to the controller: what the phone keeps of it, what it tells itself, and every command.

import { createStore } from 'zustand'
import { recordErrorDiagnostic } from '../../../cloud'
import { tx } from '../../../i18n'
import type { TidroSessionEvent, TidroSite } from '../../../irrigation'
import { appState } from '../../../platform/app-state'
import { trueNow } from '../../../platform/clock'
import { repeatWhileSeen } from '../../../platform/repeat'
import { anyZoneIsOpen, overdueRuns, selectableControlSites } from '../rules'
import { followTidro, friendlyError, type TidroView, viewTidro } from '../tidro'
import type { TidroDevice, TidroDeviceValues } from './contract'
import type { TidroDeviceStore } from './device-context'
import { createConnecting } from './work/connecting'
import { createWork, type TidroDeviceDependencies } from './work/context'
import { createNews } from './work/news'
import { programCommands } from './work/programs'
import { type RecordsGeneration, recordCommands, recordsPerPage } from './work/records'
import { settingsCommands } from './work/settings'
import { siteCommands } from './work/sites'
import { zoneCommands } from './work/zones'

/**
 * What the screens see as a plain store, with the two calls that only the provider makes: one to
 * bring it to life, one to say whether its page is in front.
 */
export type StartedTidroDevice = TidroDeviceStore & {
  /** Gives the function that ends it. */
  start(): () => void
  setFocused(isFocused: boolean): void
}

/**
 * Builds the store and its commands but subscribes to nothing: until start() runs, no change is
 * followed and no link is asked for.
 */
export function createTidroDevice(dependencies: TidroDeviceDependencies): StartedTidroDevice {
  const { deviceId, repository, hub } = dependencies
  // Shared with the record commands. A load takes a new number before it reads, and its records
  // count only if nobody has taken another since.
  const recordsGeneration: RecordsGeneration = { current: 0 }
  // Raised by touch() whenever a command has changed the phone's copy, so that a load notices a
  // change that fell into its reading.
  let changesOfCopy = 0
  let loads = 0
  let stopTicking: (() => void) | null = null

  // These functions reach for a store that is only declared further down, so nothing may call them
  // before it has been made.
  const work = createWork(dependencies, {
    get: () => store.getState(),
    set: (values) => store.setState(values),
    reload: load,
    touch: () => void changesOfCopy++,
  })
  const connecting = createConnecting(work)
  const zones = zoneCommands(work)
  const sites = siteCommands(work)
  const programs = programCommands(work)
  const records = recordCommands(work, recordsGeneration)
  // The readings that news goes through for a visited page. The second does nothing while the hub
  // holds no session for this controller.
  const news = createNews([
    zones.readValves,
    async () => hub.getState().getTidroSession(deviceId)?.readAnew(),
    () => programs.adoptRunning(),
  ])
  // A session that another screen has opened already gives its snapshot at once; otherwise the
  // store begins with null.
  const snapshot = hub.getState().getTidroSession(deviceId)?.getSnapshot() ?? null

  const store = createStore<TidroDevice>()(() => ({
    ...viewTidro(dependencies, deviceId, snapshot),
    ...emptyValues,
    deviceId,
    now: trueNow(),
    ...zones,
    ...sites,
    ...programs,
    ...records,
    ...settingsCommands(work),
    onConnect: connecting.onConnect,
    onClosePinSheet: connecting.onClosePinSheet,
  }))

  /** What changes while it is being read is read once more. */
  async function load() {
    // Runs on focus, on a changed device and whenever work asks for it, so several loads may
    // overlap. Without a device it ends before touching anything, loading included.
    const { device, capabilities } = store.getState()
    if (!device) return
    const ownLoad = ++loads
    const generation = ++recordsGeneration.current
    try {
      await repository.ensureDevice(deviceId, capabilities.channelCount)
      let changesBefore: number
      let copy: Awaited<ReturnType<typeof readCopy>>
      // Say the count is 4 when reading begins and a command raises it to 5 meanwhile: 4 and 5
      // differ, so the copy is read again, and kept once the count stands still.
      do {
        changesBefore = changesOfCopy
        copy = await readCopy()
      } while (changesBefore !== changesOfCopy)
      // A newer load has begun and will bring its own copy, so this one leaves the store alone.
      // The same test guards the error and the end of loading.
      if (ownLoad !== loads) return
      const { records, cursor, ...rest } = copy
      store.setState({ ...rest, localError: null })
      // Records and cursor belong together and are taken together. If the shared number has moved
      // on, the list on show stays while the rest of the copy is still used.
      if (generation === recordsGeneration.current) store.setState({ records, cursor })
    } catch (error) {
      recordErrorDiagnostic(error)
      if (ownLoad === loads) store.setState({ localError: friendlyError(error) })
    } finally {
      if (ownLoad === loads) store.setState({ loading: false })
    }
  }

  async function readCopy() {
    // The reads run side by side, and one that fails fails them all: load() then keeps the old
    // values and shows the error.
    const [siteList, programs, confirmedPrograms, page, showDisabledSites, batteryReminder, selectedSlot] =
      await Promise.all([
        repository.listSites(deviceId),
        repository.listPrograms(deviceId),
        repository.listConfirmedPrograms(deviceId),
        repository.listRecordPage(deviceId, { limit: recordsPerPage }),
        repository.getShowDisabledSites(deviceId),
        repository.getBatteryReminder(deviceId),
        repository.selectedProgramSlot(deviceId),
      ])
    const { records, nextCursor: cursor } = page
    return {
      sites: siteList,
      programs,
      confirmedPrograms,
      records,
      cursor,
      showDisabledSites,
      batteryReminder,
      selectedSlot,
    }
  }

  // Takes what the session reports beside its snapshots. Kinds of event not named here are passed
  // over.
  function onEvent(event: TidroSessionEvent) {
    if (event.type === 'battery-alert') {
      const isCritical = event.level === 'critical'
      work.notify(tx(isCritical ? 'tidro.batteryCritical' : 'tidro.batteryLow'), { variant: 'warning' })
    } else if (event.type === 'protocol-error') {
      work.fail(event.error, 'tidro.readbackError')
    } else if (event.type === 'observation' && event.observation.category === 'records') {
      // What can't be stored now is read with the next refresh.
      records.takeReported(event.observation.records).catch(() => {})
    }
  }

  /** What follows from a change. */
  function follow(device: TidroDevice, before: TidroDevice) {
    // Follow runs after each store change, also those it causes itself, so its steps compare with
    // the state before or set a value only when it differs. Without that it would call itself
    // forever.
    if (device.isFocused && (device.device !== before.device || !before.isFocused)) void load()
    const settings = device.snapshot?.settings
    const hasNews = settings !== before.snapshot?.settings || device.connected !== before.connected
    if (hasNews || device.sites !== before.sites) {
      keepSelection(device, before)
      sites.adoptConfirmed().catch((error) => work.fail(error, 'tidro.zoneSettingsFailed'))
    }
    // Leaving or losing the link ends the reading, arriving starts it, and a doubt that comes up
    // during a visit asks for another.
    if (!isVisited(device)) news.stop()
    else if (!isVisited(before)) void news.read()
    else if (isInDoubt(device, before)) news.readAgain()
    zones.noteClosings(device, before)
    countDown()
    connecting.tryOnce(device.isFocused)
    tellOutOfReach()
  }

  /** What is told stays in place until the controller is there. Out of sight the link may end by itself. */
  function tellOutOfReach() {
    // Read afresh, because the steps before may have changed the store since follow() was called.
    // So a try that has just begun already counts as connecting.
    const device = store.getState()
    const isLookedAt = device.isFocused && appState.current() === 'active'
    // Being connected clears it. Once true it stays so through further tries, but it begins only
    // on a page in front, in an active app, with no try under way.
    const isOutOfReach = !device.connected && (device.isOutOfReach || (isLookedAt && !device.connecting))
    if (isOutOfReach !== device.isOutOfReach) store.setState({ isOutOfReach })
  }

  function keepSelection(device: TidroDevice, before: TidroDevice) {
    const selectable = selectableControlSites(device.sites, device.snapshot?.settings ?? null)
    const selectableBefore = selectableControlSites(before.sites, before.snapshot?.settings ?? null)
    // Compared by number, such as "1,2,4", so a renamed site or a new list object doesn't disturb
    // what the user has picked, not even an empty choice.
    if (numbersOf(selectable).join() === numbersOf(selectableBefore).join()) return
    store.setState({ selectedZones: selectionAmong(selectable, device.selectedZones) })
  }

  function countDown() {
    const { snapshot, isFocused } = store.getState()
    const isRunning = isFocused && anyZoneIsOpen(snapshot)
    // Ticking already matches what is wanted, so nothing starts or ends. The repeated calls from
    // follow() mostly end here.
    if (isRunning === (stopTicking !== null)) return
    let lastTick = trueNow()
    const tick = () => {
      const now = trueNow()
      const runtime = store.getState().snapshot?.runtime ?? null
      // If one run is overdue by the new time and none was at the last tick, an end has passed
      // without the controller telling of it.
      const hasMissedEnd = overdueRuns(runtime, now) > overdueRuns(runtime, lastTick)
      // The app was away, or somebody has corrected the phone's clock: only the controller knows what is left.
      if (Math.abs(now - lastTick) > 5000 || hasMissedEnd) void news.read()
      lastTick = now
      // The new time and the snapshot that fits it go in together, so nobody sees one without the
      // other.
      store.setState(hasMissedEnd ? { now, snapshot: work.known().snapshot } : { now })
    }
    stopTicking?.()
    stopTicking = isRunning ? repeatWhileSeen(1000, tick) : null
    // Shows the right time at once. It must come after stopTicking is set: the tick changes the
    // store, follow() calls countDown() again, and that call has to find the ticker running.
    if (isRunning) tick()
  }

  return {
    ...store,
    start() {
      const publish = (view: TidroView) => store.setState(view)
      // The store is followed before the session is, so that the first view it publishes has its
      // consequences too. Each entry is a function that ends something; news.stop only waits here
      // for the end.
      const stops = [
        store.subscribe(follow),
        followTidro(dependencies, deviceId, publish, onEvent),
        hub.subscribe(({ isBluetoothOff }, before) => {
          if (before.isBluetoothOff && !isBluetoothOff) connecting.tryAgain()
        }),
        // Out of sight the link may have been given up, and much may have changed.
        appState.subscribe((phase) => {
          if (phase !== 'active') return
          connecting.tryAgain()
          if (isVisited(store.getState())) void news.read()
        }),
        hub.getState().needLink(deviceId),
        news.stop,
      ]
      return () => {
        for (const stop of stops) stop()
        stopTicking?.()
        // Back to null, so that a later start() can count down again.
        stopTicking = null
      }
    },
    setFocused: (isFocused) => store.setState({ isFocused }),
  }
}

/** An answer got lost: the controller may have done what it was told, or not. */
function isInDoubt({ snapshot }: TidroDevice, { snapshot: before }: TidroDevice): boolean {
  // Doubts are compared within one session only; a new session, or a first snapshot, is no doubt
  // by itself.
  if (!snapshot || snapshot.sessionId !== before?.sessionId) return false
  return (
    (snapshot.uncertainSiteMask !== 0 && before.uncertainSiteMask === 0) ||
    snapshot.freshSettings.length < before.freshSettings.length ||
    (snapshot.protocolCapabilities?.programReadback === null &&
      before.protocolCapabilities?.programReadback === true)
  )
}

const isVisited = ({ isFocused, connected }: TidroDevice) => isFocused && connected

const numbersOf = (sites: readonly TidroSite[]) => sites.map(({ number }) => number)

/** A lone site is always selected; others stay so for as long as they can be. */
export function selectionAmong(selectable: readonly TidroSite[], selected: ReadonlySet<number>): Set<number> {
  const numbers = numbersOf(selectable)
  if (numbers.length === 1) return new Set(numbers)
  // With 1, 2 and 4 selectable, a choice of 2 and 3 becomes 2. A choice of 3 alone leaves nothing,
  // so the sites marked as selected take its place.
  const kept = [...selected].filter((number) => numbers.includes(number))
  return new Set(kept.length > 0 ? kept : numbersOf(selectable.filter((site) => site.selected)))
}

/**
 * Loading starts as true, so the tabs wait for the first load. The Sets are made once and shared
 * by each store built here, so a change has to put a new Set in place.
 */
const emptyValues: Omit<TidroDeviceValues, 'deviceId' | 'now'> = {
  loading: true,
  localError: null,
  sites: [],
  programs: [],
  confirmedPrograms: [],
  selectedSlot: 1,
  records: [],
  cursor: null,
  showDisabledSites: true,
  batteryReminder: { lifeMonths: 12, replacedOn: null },
  connecting: false,
  isOutOfReach: false,
  asksForPin: false,
  refusedPin: false,
  isFocused: false,
  busy: false,
  refreshing: false,
  loadingMore: false,
  busyZones: new Set(),
  openingZones: new Set(),
  busySites: new Set(),
  readingValves: false,
  batchBusy: false,
  selectedZones: new Set(),
  closedByHandAt: null,
}
