// From the number on a device's label to the device in the garden. Whatever somebody leaves, by another garden, another
// screen or another app, is dropped; only a binding goes on, and its end is told to whoever comes back.

import { createStore } from 'zustand/vanilla'
import { type CorvaneClient, cloudErrorMessage, createIdempotentRequestTracker } from '../../../cloud'
import { type DeviceHub, parseScannedDeviceSerialNumber } from '../../../device-hub'
import { tx } from '../../../i18n'
import { steadyNow } from '../../../platform/clock'
import type { CorvaneState } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import type { ControllersState } from '../../../state/controllers'
import type { ReportError } from '../../../state/error-feedback'
import type { ToastState } from '../../../state/toast'
import { knownAreaId } from '../known-area'
import { lookupDeviceBySerialNumber, type ScannedDeviceCandidate } from './lookup-device'

/** Whether a strip's Wi-Fi was set up, can't be set up from here, or was left for later. */
export type StripSetupOutcome = 'connected' | 'added' | 'skipped'

/** A light strip that is bound and may now get its Wi-Fi. */
export type ScannedLightStripHandoff = {
  localDeviceId: string
  name: string
  /** Whoever calls while an attempt is under way waits for the same one. */
  connect: () => Promise<void>
}

export type ScanState = {
  serialText: string
  isSerialInvalid: boolean
  lookingUp: boolean
  candidate: ScannedDeviceCandidate | null
  name: string
  areaId: string | null
  binding: boolean
  handoff: ScannedLightStripHandoff | null
}

type ScanSurroundings = {
  account: () => Pick<CorvaneState, 'accountId' | 'activeYard' | 'areas' | 'refresh'>
  hub: () => Pick<
    DeviceHub,
    'cloudDevices' | 'bindCloudLightStrip' | 'connectDevice' | 'refreshCloudDeviceDetail' | 'refreshDevices'
  >
  controllers: () => Pick<ControllersState, 'lookupBySerialNumber' | 'bind' | 'refresh' | 'refreshDetail'>
  cloud: () => Pick<CorvaneClient, 'devices'>
  notify: ToastState['notify']
  clearToast: () => void
  reportError: ReportError
  openController: (deviceId: string) => void
  openLight: (lightId: string) => void
  openDeviceList: () => void
  now?: () => number
}

/** A code that was dealt with counts again once it has been out of the camera's sight for so long. */
const outOfSightMs = 2_000

export type ScanFlow = ReturnType<typeof createScanFlow>

export function createScanFlow(surroundings: ScanSurroundings) {
  const { account, hub, controllers, notify, reportError, now = steadyNow } = surroundings
  const firstAreaId = () => account().areas[0]?.id ?? null
  const store = createStore<ScanState>()(() => ({
    serialText: '',
    isSerialInvalid: false,
    lookingUp: false,
    candidate: null,
    name: '',
    areaId: firstAreaId(),
    binding: false,
    handoff: null,
  }))
  const { getState: get, setState: set } = store
  const lookups = createIdempotentRequestTracker()
  const bindings = createIdempotentRequestTracker()

  /** Another object for every change, so that one back to the same garden counts too. */
  let scope: { key: string } | null = null
  let isWatched = false
  /** Rises with everything that makes an answer under way pointless. */
  let generation = 0
  let isLocked = false
  let isBinding = false
  let lastUnreadable: string | null = null
  let completed: ScannedLightStripHandoff | null = null
  let dealtWith: { text: string; seenAt: number } | null = null

  /** Tells later whether the same somebody still waits for the same thing. */
  function keepWatch() {
    const begun = { scope, generation }
    return () => isWatched && scope === begun.scope && generation === begun.generation
  }

  /** What was found, or is still being looked up, isn't wanted any more. */
  function dropCandidate() {
    generation++
    isLocked = false
    set({ lookingUp: false, candidate: null, isSerialInvalid: false })
  }

  function forgetRequests() {
    lookups.clear()
    bindings.clear()
  }

  function ownYard(refusal: string) {
    const { activeYard } = account()
    if (activeYard?.role !== 'owner') throw new Error(refusal)
    return activeYard
  }

  async function lookUp(text: string) {
    const serialNumber = parseScannedDeviceSerialNumber(text)
    if (!serialNumber) {
      isLocked = false
      return set({ isSerialInvalid: true })
    }
    generation++
    const isStillWanted = keepWatch()
    set({ candidate: null, serialText: serialNumber, isSerialInvalid: false })
    surroundings.clearToast()
    try {
      const { id: yardId } = ownYard('cloud_binding_owner_required')
      if (!scope || !isWatched) return
      set({ lookingUp: true })
      const { lightStripOnboarding } = surroundings.cloud().devices
      const requestId = lookups.requestIdFor(
        JSON.stringify([scope.key, 'lookupBySerialNumber', serialNumber]),
      )
      const candidate = await lookupDeviceBySerialNumber({
        lookupLightStrip: () =>
          lightStripOnboarding.lookupBySerialNumber({ yardId, serialNumber, requestId }),
        lookupController: () => controllers().lookupBySerialNumber(serialNumber, requestId),
      })
      if (!isStillWanted()) return
      if (hub().cloudDevices.some(({ thingId }) => thingId === candidate.thingId)) {
        isLocked = false
        return notify(tx('management.alreadyAdded'), { variant: 'info' })
      }
      // No other code is looked up until this device is bound or given up.
      set({ candidate, name: candidate.displayName, areaId: firstAreaId() })
    } catch (failure) {
      if (!isStillWanted()) return
      isLocked = false
      reportError(failure)
    } finally {
      if (isStillWanted()) set({ lookingUp: false })
    }
  }

  async function bindController(thingId: string, name: string, areaId: string | null, requestId: string) {
    const begun = scope
    const yardId = account().activeYard?.id
    const { deviceId, name: boundName } = await controllers().bind({ thingId, name, areaId, requestId })
    bindings.clear()
    if (scope !== begun) return
    const isRefreshed = await haveAllSucceeded([
      account().refresh(yardId),
      controllers().refresh(),
      controllers().refreshDetail(deviceId),
    ])
    if (scope !== begun) return
    notify(
      isRefreshed
        ? tx('management.scanBound', { name: boundName })
        : tx('management.scanBoundRefreshPending'),
    )
    surroundings.openController(deviceId)
  }

  async function bindLightStrip(...[request, productName]: Parameters<DeviceHub['bindCloudLightStrip']>) {
    const begun = scope
    const { binding, localDeviceId } = await hub().bindCloudLightStrip(request, productName)
    bindings.clear()
    if (scope !== begun) return
    if (localDeviceId) {
      const connect = singleFlight(() => hub().connectDevice(localDeviceId))
      set({ handoff: { localDeviceId, name: binding.name, connect }, candidate: null })
    }
    const isRefreshed = await haveAllSucceeded([
      account().refresh(request.yardId),
      localDeviceId ? hub().refreshCloudDeviceDetail(localDeviceId) : hub().refreshDevices(),
    ])
    if (scope !== begun || !isWatched) return
    if (!isRefreshed || !localDeviceId) notify(tx('management.scanBoundRefreshPending'))
    if (!localDeviceId) surroundings.openDeviceList()
  }

  return {
    store,

    /** Whenever the garden, the screen's place on top or the app's own changes. */
    watch(isSeen: boolean) {
      const key = workspaceKey(account())
      if (key !== scope?.key) {
        scope = { key }
        forgetRequests()
        set({ handoff: null })
      }
      isWatched = isSeen
      generation++
      isLocked = false
      lastUnreadable = null
      set({ lookingUp: false, binding: false, candidate: null })
    },

    leave() {
      scope = null
      isWatched = false
    },

    /** Called many times a second while a code is in sight. */
    readCode(text: string) {
      const { lookingUp, binding, candidate, handoff } = get()
      if (isLocked || lookingUp || binding || candidate || handoff) return
      const isStillInSight = dealtWith?.text === text && now() - dealtWith.seenAt < outOfSightMs
      dealtWith = { text, seenAt: now() }
      if (isStillInSight) return

      if (parseScannedDeviceSerialNumber(text)) {
        lastUnreadable = null
        isLocked = true
        void lookUp(text)
        return
      }
      if (text !== lastUnreadable) notify(tx('management.invalidQrHint'), { variant: 'warning' })
      lastUnreadable = text
    },

    typeSerial(serialText: string) {
      dropCandidate()
      set({ serialText })
    },

    async submitSerial() {
      const { lookingUp, binding, handoff, serialText } = get()
      if (isLocked || lookingUp || binding || handoff) return
      isLocked = true
      await lookUp(serialText)
    },

    async bind() {
      const { candidate, name: typedName, handoff } = get()
      if (!candidate || isBinding || handoff || !scope || !isWatched) return
      const isStillWanted = keepWatch()
      const begun = scope
      const { kind, thingId } = candidate
      const macAddress = kind === 'light-strip' ? candidate.macAddress : null
      const name = typedName.trim()
      const areaId = knownAreaId(account().areas, get().areaId)
      isBinding = true
      set({ binding: true })
      surroundings.clearToast()
      try {
        const { id: yardId } = ownYard('cloud_onboarding_unavailable')
        const fingerprint = [scope.key, 'bind', kind, thingId, macAddress, name, areaId]
        const requestId = bindings.requestIdFor(JSON.stringify(fingerprint))
        if (macAddress === null) await bindController(thingId, name, areaId, requestId)
        else
          await bindLightStrip(
            { yardId, thingId, macAddress, name, areaId, requestId },
            candidate.displayName,
          )
      } catch (failure) {
        // The garden may have the device all the same: whoever gives up here finds it there.
        void hub().refreshDevices()
        if (scope === begun) reportError(failure, { message: cloudErrorMessage(failure) })
      } finally {
        isBinding = false
        if (isStillWanted()) set({ binding: false })
      }
    },

    /** "Scan again" takes the same code too; after the sheet was put away it has to be shown anew. */
    giveUpCandidate(mayBeSameCode: boolean) {
      if (isBinding || get().handoff) return
      dropCandidate()
      forgetRequests()
      if (mayBeSameCode) dealtWith = null
      else if (dealtWith) dealtWith = { ...dealtWith, seenAt: now() }
    },

    completeHandoff(handoff: ScannedLightStripHandoff, outcome: StripSetupOutcome) {
      if (get().handoff !== handoff || !isWatched || completed === handoff) return
      completed = handoff
      notify(tx(outcomeTexts[outcome], { name: handoff.name }))
      hub()
        .refreshCloudDeviceDetail(handoff.localDeviceId)
        .catch(() => {})
      surroundings.openLight(handoff.localDeviceId)
    },
  }
}

const outcomeTexts = {
  connected: 'management.addedWifiConnected',
  skipped: 'management.addedWifiSkipped',
  added: 'management.scanBound',
} as const

async function haveAllSucceeded(work: Promise<unknown>[]): Promise<boolean> {
  const results = await Promise.allSettled(work)
  return results.every(({ status }) => status === 'fulfilled')
}

function singleFlight(start: () => Promise<void>): () => Promise<void> {
  let pending: Promise<void> | null = null
  return () => {
    pending ??= start().finally(() => {
      pending = null
    })
    return pending
  }
}
