// The controller takes the switched-off sites as one mask and the manual durations as one list. So each change starts
// from what the controller itself has confirmed and touches one site: another phone's changes stay. Changes wait for
// each other, or the later would bring back what the earlier changed.

import { tx } from '../../../../i18n'
import {
  hasSite,
  type TidroSettingsChanges,
  type TidroSettingsField,
  type TidroSite,
  withSite,
} from '../../../../irrigation'
import { createQueue } from '../../../../platform/queue'
import { receiptSucceeded } from '../../tidro'
import type { TidroDeviceCommands } from '../contract'
import { assertConfirmed, type DeviceWork, type KnownSites, mayChange } from './context'

type SiteCommands = Pick<
  TidroDeviceCommands,
  'onDurationChange' | 'onSetDisabled' | 'onDisableComing' | 'onShowDisabledChange'
> & {
  /** Takes over which sites the controller says are switched off: somebody may have done it on another phone. */
  adoptConfirmed(): Promise<void>
}

export function siteCommands(work: DeviceWork): SiteCommands {
  const { get, known, set, repository, deviceId } = work
  const inTurn = createQueue()
  const latestDurationChange = new Map<number, symbol>()

  const writeSettings = (patch: TidroSettingsChanges) => work.execute('irrigation.settings.write', { patch })

  /** What this connection hasn't told is read before a change starts from it. Some firmware refuses to tell. */
  async function learn(field: TidroSettingsField) {
    if (isFresh(known(), field)) return
    const receipt = await work.execute('irrigation.settings.read', {})
    if (receipt.errorCode !== 'tidro_device_rejected') assertConfirmed(receipt)
  }

  function changeSite(number: number, changes: Partial<TidroSite>) {
    work.touch()
    set({ sites: get().sites.map((site) => (site.number === number ? { ...site, ...changes } : site)) })
  }

  /** All with one command: the controller has them in one mask. */
  async function switchSites(wanted: readonly TidroSite[], disabled: boolean, done: string) {
    if (!mayChange(work)) return false
    const numbers = wanted.map(({ number }) => number).filter((number) => !get().busySites.has(number))
    if (numbers.length === 0) return false
    set({ busySites: new Set([...get().busySites, ...numbers]) })
    try {
      return await inTurn(async () => {
        await learn('disabledSiteMask')
        const mask = numbers.reduce(
          (sites, number) => withSite(sites, number, disabled),
          confirmedMask(known()),
        )
        const receipt = await writeSettings({ disabledSiteMask: mask })
        if (!receiptSucceeded(receipt)) {
          work.refuse(receipt)
          return false
        }
        for (const number of numbers) {
          await repository.confirmSite(deviceId, { number, disabled })
          changeSite(number, { disabled })
        }
        work.notify(done)
        return true
      })
    } catch (error) {
      work.fail(error, 'tidro.zoneSettingsFailed')
      return false
    } finally {
      set({ busySites: new Set([...get().busySites].filter((number) => !numbers.includes(number))) })
    }
  }

  return {
    async onDurationChange({ number }, seconds) {
      if (!mayChange(work)) return
      const change = Symbol()
      latestDurationChange.set(number, change)
      changeSite(number, { manualDurationSeconds: seconds })
      try {
        await inTurn(async () => {
          await learn('manualDurationsSeconds')
          const durations = confirmedDurations(known()).with(number - 1, seconds)
          assertConfirmed(await writeSettings({ manualDurationsSeconds: durations }))
          await repository.confirmSite(deviceId, { number, manualDurationSeconds: seconds })
        })
      } catch (error) {
        work.fail(error, 'tidro.manualDurationFailed')
      }
      // Shown is what was chosen last, and in the end what came of it.
      if (latestDurationChange.get(number) === change) await work.reload()
    },

    onSetDisabled(site, disabled) {
      const state = tx(disabled ? 'tidro.disabled' : 'tidro.enabled')
      return switchSites([site], disabled, tx('tidro.zoneToggled', { zone: site.number, state }))
    },

    onDisableComing: (coming) => switchSites(coming, true, tx('tidro.control.comingDisabled')),

    async onShowDisabledChange(value) {
      work.touch()
      set({ showDisabledSites: value })
      try {
        await repository.setShowDisabledSites(deviceId, value)
        work.touch()
      } catch (error) {
        set({ showDisabledSites: !value })
        work.fail(error, 'tidro.prefFailed')
      }
    },

    adoptConfirmed: () =>
      inTurn(async () => {
        const { connected, snapshot, sites } = get()
        const settings = snapshot?.settings
        if (!connected || !settings || !isFresh(get(), 'disabledSiteMask')) return
        for (const { number, disabled } of sites) {
          const isSwitchedOff = hasSite(settings.disabledSiteMask, number)
          if (isSwitchedOff === disabled) continue
          await repository.confirmSite(deviceId, { number, disabled: isSwitchedOff })
          changeSite(number, { disabled: isSwitchedOff })
        }
      }),
  }
}

/** What earlier connections told may have changed on another phone. */
const isFresh = ({ snapshot }: KnownSites, field: TidroSettingsField) =>
  snapshot?.freshSettings.includes(field) === true

/** Firmware that doesn't tell its settings leaves the phone's own list to go by. */
function confirmedMask({ sites, snapshot }: KnownSites): number {
  if (snapshot?.settings && isFresh({ sites, snapshot }, 'disabledSiteMask')) {
    return snapshot.settings.disabledSiteMask
  }
  return sites.reduce((mask, { number, disabled }) => withSite(mask, number, disabled), 0)
}

function confirmedDurations({ sites, snapshot }: KnownSites): number[] {
  const told = isFresh({ sites, snapshot }, 'manualDurationsSeconds')
    ? snapshot?.settings?.manualDurationsSeconds
    : undefined
  return sites.map(({ number, manualDurationSeconds }) => told?.[number - 1] ?? manualDurationSeconds)
}
