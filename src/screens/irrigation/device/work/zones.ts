// Opening and closing valves. Only what the controller confirms counts, and no opening is sent a second time.

import type { CommandReceipt } from '../../../../device-control'
import { tx } from '../../../../i18n'
import { awaited, giveWay, type TidroSite } from '../../../../irrigation'
import { steadyNow, trueNow } from '../../../../platform/clock'
import { anyZoneIsUncertain, isMasterValve, runtimeZoneIsOpen, zoneIsUncertain } from '../../rules'
import { receiptSucceeded } from '../../tidro'
import type { TidroDevice, TidroDeviceCommands } from '../contract'
import { type DeviceWork, isReachable, type KnownSites } from './context'

type ZoneCommands = Pick<
  TidroDeviceCommands,
  'onZoneCommand' | 'onZonePress' | 'onOpen' | 'onClose' | 'onReadValves' | 'onSelectionChange'
> & {
  /** Asks the controller in the background what it waters. */
  readValves(): Promise<void>
  /** Called with every change. */
  noteClosings(device: TidroDevice, before: TidroDevice): void
}

/** Gets what tells the user of it. */
type OnFailure = (tell: () => unknown) => unknown

/** A press this soon after the water has ended was meant to end it. */
const latePressMs = 1_000

export function zoneCommands(work: DeviceWork): ZoneCommands {
  const { get, known, set } = work
  /** The last command of each zone. */
  const latest = new Map<number, symbol>()
  /** When the button of each zone last turned from closing it to opening it. */
  const closedAt = new Map<number, number>()
  let isStopping = false

  async function onZoneCommand(site: TidroSite, action: 'open' | 'close', onFailure?: OnFailure) {
    const { connected, busyZones, openingZones } = get()
    if (!connected) {
      work.advise('tidro.connectFirstSync')
      return false
    }
    const isTakenBack = action === 'close' && openingZones.has(site.number)
    if (busyZones.has(site.number) && !isTakenBack) return false
    return switchZone(site, action, onFailure)
  }

  async function switchZone(
    { number: zone, manualDurationSeconds }: TidroSite,
    action: 'open' | 'close',
    onFailure: OnFailure = (tell) => tell(),
  ) {
    const command = Symbol()
    latest.set(zone, command)
    /** Of one that was taken back, nobody wants to hear any more. */
    const isLatest = () => latest.get(zone) === command
    const { busyZones, openingZones } = get()
    set({
      busyZones: new Set(busyZones).add(zone),
      openingZones: action === 'open' ? new Set(openingZones).add(zone) : without(openingZones, zone),
    })
    try {
      const receipt =
        action === 'open'
          ? await work.execute('irrigation.zone.open', { zone, durationSeconds: manualDurationSeconds }, zone)
          : await work.execute('irrigation.zone.close', { zone }, zone)
      if (!receiptSucceeded(receipt)) {
        if (isLatest()) await onFailure(() => explain(receipt, action))
        return false
      }
      if (action === 'close') set({ closedByHandAt: trueNow() })
      const done = tx(action === 'open' ? 'tidro.open' : 'tidro.closed')
      if (isLatest()) work.notify(tx('tidro.zoneConfirmed', { zone, action: done }))
      return true
    } catch (error) {
      if (isLatest()) onFailure(() => work.fail(error, 'tidro.zoneFailed', { zone }))
      return false
    } finally {
      if (isLatest()) {
        set({
          busyZones: without(get().busyZones, zone),
          openingZones: without(get().openingZones, zone),
        })
      }
    }
  }

  async function explain(receipt: CommandReceipt, action: 'open' | 'close') {
    // Somebody may have begun the pause at the controller itself.
    const isRefused = action === 'open' && receipt.errorCode === 'tidro_device_rejected'
    const session = isRefused ? work.hub().getTidroSession(work.deviceId) : null
    const settings = session && (await giveWay(() => session.readSettings(awaited)).catch(() => null))
    if (!settings?.standby) return work.refuse(receipt)
    const text = tx('common.titled', { title: tx('tidro.paused'), text: tx('tidro.pausedBody') })
    work.notify(text, { variant: 'warning' })
  }

  async function readValves() {
    const session = work.hub().getTidroSession(work.deviceId)
    await session?.readRuntime({ priority: 'background', interruptible: true })
  }

  const readNow = () => giveWay(async () => work.hub().getTidroSession(work.deviceId)?.readRuntime(awaited))

  /** All at once: the controller takes one after the other, and nobody waits for one that doesn't answer. */
  async function closeAll(zones: readonly number[], onFailure: OnFailure) {
    const { sites, snapshot } = get()
    const wanted = sites.filter(({ number }) => zones.includes(number))
    const isMaster = (site: TidroSite) => isMasterValve(site, snapshot?.settings ?? null)
    const others = wanted.filter((site) => !isMaster(site))
    await Promise.all(others.map((site) => switchZone(site, 'close', onFailure)))
    // The master valve closes with the last of the others, as a rule.
    const master = wanted.find(isMaster)
    if (master && openZones(known()).includes(master.number)) await switchZone(master, 'close', onFailure)
  }

  return {
    onZoneCommand,
    async onZonePress(site, action) {
      const isLate = steadyNow() - (closedAt.get(site.number) ?? 0) < latePressMs
      return action === 'open' && isLate ? false : onZoneCommand(site, action)
    },
    readValves,
    async onReadValves() {
      if (get().readingValves || !isReachable(work)) return
      set({ readingValves: true })
      // Asked by the user, it doesn't wait for what is asked in the background.
      await readNow().catch((error) => work.fail(error, 'tidro.readbackError'))
      set({ readingValves: false })
    },
    async onOpen() {
      const { batchBusy, selectedZones, sites } = get()
      if (batchBusy) return
      set({ batchBusy: true })
      const selected = sites.filter(({ number, disabled }) => selectedZones.has(number) && !disabled)
      const failures: (() => unknown)[] = []
      await Promise.all(selected.map((site) => onZoneCommand(site, 'open', (tell) => failures.push(tell))))
      set({ batchBusy: false })
      // Told earlier, the next zone's message would take its place.
      await failures.at(-1)?.()
    },
    async onClose() {
      if (isStopping) return
      isStopping = true
      // All tries, also on a phone that is locked after the first.
      const giveLinkBack = work.hub().needLink(work.deviceId, 'press')
      let zones = [...new Set([...openZones(get()), ...get().openingZones])]
      const failures: (() => unknown)[] = []
      // A valve that is closed already can be closed again, so what nobody has confirmed is tried anew.
      for (let tries = 3; zones.length > 0 && tries > 0; tries--) {
        await closeAll(zones, (tell) => failures.push(tell))
        if (anyZoneIsUncertain(known().snapshot)) await readNow().catch(() => {})
        zones = openZones(known())
        // Closing has looked for a controller that was lost.
        if (known().snapshot?.state !== 'ready') break
      }
      giveLinkBack()
      isStopping = false
      // What was tried anew with success is no failure.
      if (zones.length > 0) failures.at(-1)?.()
    },
    noteClosings(device, before) {
      if (device.snapshot === before.snapshot && device.busyZones === before.busyZones) return
      const stillClosable = closableZones(device)
      for (const zone of closableZones(before)) {
        if (!stillClosable.includes(zone)) closedAt.set(zone, steadyNow())
      }
    },
    onSelectionChange: (siteNumbers) => set({ selectedZones: siteNumbers }),
  }
}

/**
 * Also those that were switched off while they ran, or that nobody is sure of: whoever stops the water means all of it.
 * The master valve is last.
 */
export function openZones({ sites, snapshot }: KnownSites): number[] {
  const { settings = null, runtime = null } = snapshot ?? {}
  return sites
    .filter(({ number }) => runtimeZoneIsOpen(runtime, number) || zoneIsUncertain(snapshot, number))
    .sort((a, b) => Number(isMasterValve(a, settings)) - Number(isMasterValve(b, settings)))
    .map(({ number }) => number)
}

/** Those that are open, or still being closed. */
const closableZones = ({ busyZones, openingZones, ...known }: TidroDevice) =>
  [...openZones(known), ...busyZones].filter((zone) => !openingZones.has(zone))

function without(numbers: ReadonlySet<number>, one: number): ReadonlySet<number> {
  const rest = new Set(numbers)
  rest.delete(one)
  return rest
}
