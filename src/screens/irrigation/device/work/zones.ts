// Opening and closing valves. Only what the controller confirms counts, and nothing is sent a second time.

import { beginPatience } from '../../../../device-hub'
import { tx } from '../../../../i18n'
import type { TidroSite } from '../../../../irrigation'
import { isMasterValve, runtimeZoneIsOpen, zoneIsUncertain } from '../../rules'
import { receiptSucceeded } from '../../tidro'
import type { TidroDevice, TidroDeviceCommands } from '../contract'
import { type DeviceWork, isReachable } from './context'

type ZoneCommands = Pick<
  TidroDeviceCommands,
  'onZoneCommand' | 'onOpen' | 'onClose' | 'onReadValves' | 'onSelectionChange'
> & {
  /** Asks the controller what it waters, in the background. */
  readValves(): Promise<void>
}

export function zoneCommands(work: DeviceWork): ZoneCommands {
  const { get, set } = work
  /** The last command of each zone. */
  const commands = new Map<number, Promise<boolean>>()

  const onZoneCommand: ZoneCommands['onZoneCommand'] = async (site, action) => {
    if (!get().connected) {
      work.advise('tidro.connectFirstSync')
      return false
    }
    if (get().busyZones.has(site.number)) return false
    const command = switchZone(site, action)
    commands.set(site.number, command)
    return command
  }

  async function switchZone(site: TidroSite, action: 'open' | 'close') {
    const zone = site.number
    set({ busyZones: new Set(get().busyZones).add(zone) })
    try {
      const receipt =
        action === 'open'
          ? await work.execute(
              'irrigation.zone.open',
              { zone, durationSeconds: site.manualDurationSeconds },
              zone,
            )
          : await work.execute('irrigation.zone.close', { zone }, zone)
      if (!receiptSucceeded(receipt)) {
        work.refuse(receipt)
        return false
      }
      const done = tx(action === 'open' ? 'power.turnOn' : 'power.turnOff')
      work.notify(tx('tidro.zoneConfirmed', { zone, action: done }))
      return true
    } catch (error) {
      work.fail(error, 'tidro.zoneFailed', { zone })
      return false
    } finally {
      set({ busyZones: without(get().busyZones, zone) })
    }
  }

  /** One after the other; one that fails doesn't keep the next from its turn. */
  async function inBatch(zones: readonly number[], run: (site: TidroSite) => Promise<unknown>) {
    if (zones.length === 0 || get().batchBusy) return
    set({ batchBusy: true })
    for (const zone of zones) {
      const site = get().sites.find(({ number }) => number === zone)
      if (site) await run(site)
    }
    set({ batchBusy: false })
  }

  async function readValves() {
    await work.hub().getTidroSession(work.deviceId)?.readRuntime({ priority: 'background' })
  }

  return {
    onZoneCommand,
    readValves: () => readValves().catch(() => {}),
    async onReadValves() {
      if (get().readingValves || !isReachable(work)) return
      set({ readingValves: true })
      await readValves().catch((error) => work.fail(error, 'tidro.readbackError'))
      set({ readingValves: false })
    },
    onOpen() {
      let isFresh = beginPatience(Date.now)
      return inBatch([...get().selectedZones], async (site) => {
        // A phone that fell asleep over one zone doesn't water the others when it wakes up.
        if (site.disabled || !isFresh()) return
        await onZoneCommand(site, 'open')
        if (isFresh()) isFresh = beginPatience(Date.now)
      })
    },
    onClose: () =>
      inBatch(openZones(get()), async (site) => {
        // An opening may wait long for an answer that got lost, while the water runs.
        await commands.get(site.number)
        const { settings = null, runtime = null } = get().snapshot ?? {}
        // The master valve closes with the last of the others, as a rule.
        const hasFollowed = isMasterValve(site, settings) && !runtimeZoneIsOpen(runtime, site.number)
        if (!hasFollowed) await onZoneCommand(site, 'close')
      }),
    onSelectionChange: (siteNumbers) => set({ selectedZones: siteNumbers }),
  }
}

/**
 * Also those that were switched off while they ran, or that nobody is sure of: whoever stops the water means all of it.
 * The master valve is last.
 */
export function openZones({ sites, snapshot }: Pick<TidroDevice, 'sites' | 'snapshot'>): number[] {
  const { settings = null, runtime = null } = snapshot ?? {}
  return sites
    .filter(({ number }) => runtimeZoneIsOpen(runtime, number) || zoneIsUncertain(snapshot, number))
    .sort((a, b) => Number(isMasterValve(a, settings)) - Number(isMasterValve(b, settings)))
    .map(({ number }) => number)
}

export function without(numbers: ReadonlySet<number>, one: number): ReadonlySet<number> {
  const rest = new Set(numbers)
  rest.delete(one)
  return rest
}
