// The way of a device from the scan's list into the garden. Light strips are bound in the cloud first; irrigation
// controllers live on this phone.

import { createStore } from 'zustand/vanilla'
import type { ScannedPeripheral } from '../../../ble'
import {
  bindLightStrip,
  type CorvaneClient,
  createIdempotentRequestTracker,
  createRequestId,
  type LightStripCandidate,
} from '../../../cloud'
import { failureText } from '../../../device-control'
import { beginDeviceOnboarding, type DeviceHub } from '../../../device-hub'
import type { CloudArea, CloudYard, LocalDevice } from '../../../domain'
import { tx } from '../../../i18n'
import type { ReportError } from '../../../state/error-feedback'
import type { ToastState } from '../../../state/toast'
import type { KeepWatch } from '../../still-here'
import { knownAreaId } from '../known-area'
import {
  addDeviceSheetCloseAction,
  handoffAddedLightToDetail,
  isAdded,
  isIrrigationController,
  nextStageAfterDeviceAdded,
  requiresCloudBinding,
  suggestedName,
} from './nearby-devices'
import { isOnboardingFailure, presentDeviceOnboardingError } from './onboarding-errors'
import { deviceOnboardingTracer } from './onboarding-tracer'

/**
 * The union ties data to the stage: only cloud-confirm carries a candidate, and only wifi and
 * connecting carry a device. Code that tests for 'device' in step therefore knows that the device
 * has been saved.
 */
type AddDeviceStep =
  | { stage: 'details' }
  | { stage: 'cloud-confirm'; candidate: LightStripCandidate }
  /** From here on the device is in the garden. */
  | { stage: 'wifi' | 'connecting'; device: LocalDevice }

export type AddDeviceState = {
  /** Stays while the sheet goes away. */
  peripheral: ScannedPeripheral | null
  /**
   * Kept apart from peripheral, so closing the sheet can leave its heading and name in place while
   * it goes away.
   */
  isOpen: boolean
  step: AddDeviceStep
  name: string
  areaId: string | null
  /**
   * Holds digits only, four at most, because typePin filters the input. An empty string means that
   * no PIN is passed on.
   */
  pin: string
  pinError: string | null
  homeVisible: boolean
  /** Looking up, binding, saving or connecting. */
  adding: boolean
  /**
   * Set to true by continueWith on entering the wifi stage, then kept up to date by the
   * provisioning form. While it is true in that stage, requestClose refuses to close.
   */
  wifiBusy: boolean
  /**
   * Decides in requestClose whether closing during the wifi stage counts as connected or as
   * skipped.
   */
  wifiSucceeded: boolean
}

type AddDeviceSurroundings = {
  /**
   * Surroundings such as the hub, the yard and the areas come as functions, so each call reads
   * their present state. bindAndSave relies on this when it looks through hub().devices after a
   * refresh.
   */
  hub: () => Pick<
    DeviceHub,
    | 'discovered'
    | 'devices'
    | 'accountHardwareIds'
    | 'startScan'
    | 'stopScan'
    | 'addDevice'
    | 'connectDevice'
    | 'refreshDevices'
    | 'updateDevice'
  >
  activeYard: () => Pick<CloudYard, 'id' | 'role'> | null
  cloud: () => Pick<CorvaneClient, 'devices'>
  notify: ToastState['notify']
  clearToast: () => void
  reportError: ReportError
  keepWatch: KeepWatch
  openIrrigationDevice: (deviceId: string) => void
  openLight: (lightId: string) => void
  areas: () => readonly Pick<CloudArea, 'id'>[]
}

/**
 * How the strip came in: over Bluetooth alone, with its Wi-Fi set up or left for later, or without an answer from the strip
 * itself.
 */
type Outcome = 'ble' | 'connected' | 'skipped' | 'out-of-reach'

export type AddDeviceFlow = ReturnType<typeof createAddDeviceFlow>

/**
 * Creates one store and the actions that change it. The first area known at this moment becomes
 * the default, or null if there is none yet.
 */
export function createAddDeviceFlow(surroundings: AddDeviceSurroundings) {
  const { hub, activeYard, cloud, notify, reportError, keepWatch } = surroundings
  const store = createStore<AddDeviceState>()(() => ({
    peripheral: null,
    isOpen: false,
    step: { stage: 'details' },
    name: '',
    areaId: surroundings.areas()[0]?.id ?? null,
    pin: '',
    pinError: null,
    homeVisible: true,
    adding: false,
    wifiBusy: false,
    wifiSucceeded: false,
  }))
  const { getState: get, setState: set } = store
  // A repeated attempt carries the id of the first.
  const lookups = createIdempotentRequestTracker(createRequestId)
  const bindings = createIdempotentRequestTracker(createRequestId)

  // Called when another device is chosen, when adding is cancelled and after a successful binding.
  // A failed lookup or binding doesn't call it, so that trying again can reuse the request id.
  function forgetRequests() {
    lookups.clear()
    bindings.clear()
  }

  // Sorts a failure by where it is shown: PIN trouble goes beside the field through pinError,
  // everything else goes to reportError and empties pinError.
  function report(failure: unknown) {
    const { action, message } = presentDeviceOnboardingError(failure)
    // The same failure code covers a missing and a refused PIN. With '1234' typed it reads as a
    // wrong PIN; with an empty field the presented message is kept.
    const isWrongPin = get().pin !== '' && failureText(failure) === 'tidro_pin_required'
    set({ pinError: action === 'edit-pin' ? (isWrongPin ? tx('tidro.wrongPin') : message) : null })
    if (action === 'edit-pin') return
    // A guest, for one, needn't be told to move closer to the device.
    reportError(failure, isOnboardingFailure(failure) ? { message } : { fallbackMessage: message })
  }

  /** One thing at a time. What fails is told only to somebody who is still here. */
  async function work(step: (isStillHere: () => boolean) => Promise<void>) {
    // The check and the set below run without an await between them, so a second tap finds adding
    // true and returns without starting its step.
    if (get().adding) return
    set({ adding: true, pinError: null })
    // What failed before would stand above the next step.
    surroundings.clearToast()
    const isStillHere = keepWatch()
    try {
      await step(isStillHere)
    } catch (failure) {
      if (isStillHere()) report(failure)
    } finally {
      // Runs after success, failure and early returns alike, also when the user has left, so the
      // flow can't stay locked.
      set({ adding: false })
    }
  }

  function ownYard() {
    const yard = activeYard()
    // Without an active yard the role is undefined, so this throws as well, and callers can rely
    // on getting a yard.
    if (yard?.role !== 'owner') throw new Error('cloud_binding_owner_required')
    return yard
  }

  // Finds the strip's cloud candidate by its MAC address and saves nothing. The candidate is kept
  // in the step, so confirmCloudBinding binds the very one that was shown.
  async function lookUp({ hardwareMac }: ScannedPeripheral) {
    const { id: yardId } = ownYard()
    if (!hardwareMac) throw new Error('ble_hardware_mac_missing')
    const { lightStripOnboarding } = cloud().devices
    // Yard and address together identify the lookup: the same strip looked up for another yard
    // counts as a different request.
    const requestId = lookups.requestIdFor(`${yardId}:${hardwareMac}`)
    const candidate = await deviceOnboardingTracer.trace({ operation: 'lookup', requestId }, () =>
      lightStripOnboarding.lookupByMac({ yardId, macAddress: hardwareMac, requestId }),
    )
    set({ step: { stage: 'cloud-confirm', candidate } })
  }

  /** From the binding on the strip is in the garden, also where this phone couldn't connect to it. */
  async function bindAndSave(peripheral: ScannedPeripheral, candidate: LightStripCandidate) {
    const { name: typedName, homeVisible } = get()
    const areaId = knownAreaId(surroundings.areas(), get().areaId)
    const { id: yardId } = ownYard()
    const { thingId, macAddress } = candidate
    const name = typedName.trim()
    // Yard 'y1', thing 't1', address 'AA', name 'Deck' and no area give 'y1:t1:AA:Deck:'. A
    // changed name or area makes it another request. homeVisible is left out because it isn't sent
    // to the cloud.
    const fingerprint = [yardId, thingId, macAddress, name, areaId ?? ''].join(':')
    const requestId = bindings.requestIdFor(fingerprint)
    const cloudBinding = await deviceOnboardingTracer.trace({ operation: 'bind', requestId }, () =>
      bindLightStrip(cloud().devices, { yardId, thingId, macAddress, name, areaId, requestId }),
    )
    // Not awaited here but inside the try, which handles a failed local save. A failed binding
    // above has already left the function by then. Name and area come from the cloud's answer, not
    // from the typed values.
    const added = deviceOnboardingTracer.trace({ operation: 'local-save', requestId }, () =>
      hub().addDevice({
        peripheral,
        name: cloudBinding.name,
        areaId: cloudBinding.areaId,
        homeVisible,
        cloudBinding,
      }),
    )
    try {
      return { device: await added, isConnected: true }
    } catch (failure) {
      // The binding succeeded, so the refreshed list may hold the strip although saving failed. If
      // it isn't found by its cloud id, the original failure is thrown. Restoring homeVisible is a
      // mere extra whose failure is ignored.
      await hub().refreshDevices()
      const device = hub().devices.find(({ cloudDeviceId }) => cloudDeviceId === cloudBinding.deviceId)
      if (!device) throw failure
      // The cloud's list knows nothing of this phone's home.
      if (!homeVisible)
        await hub()
          .updateDevice(device.id, { homeVisible })
          .catch(() => {})
      // Tells confirmCloudBinding to skip the Wi-Fi stage and open the strip as out of reach.
      return { device, isConnected: false }
    }
  }

  async function continueWith(device: LocalDevice, isStillHere: () => boolean) {
    // At the wifi stage the running work ends here, which frees adding. finishWifi, skipWifi or
    // requestClose later starts the hand-off as new work. wifiBusy starts as true, so the sheet
    // can't be closed before the form has reported its state.
    if (nextStageAfterDeviceAdded(device) === 'wifi') {
      set({ step: { stage: 'wifi', device }, wifiBusy: true, wifiSucceeded: false })
      return
    }
    set({ step: { stage: 'connecting', device } })
    await handOff(device, 'ble', isStillHere)
  }

  /** The strip's own screen can do without Bluetooth too. */
  async function handOff(device: LocalDevice, outcome: Outcome, isStillHere: () => boolean) {
    let isConnected = true
    // A rejected connection only flips isConnected. If it were passed on,
    // handoffAddedLightToDetail would stop before opening the strip's screen.
    const connect = (deviceId: string) =>
      hub()
        .connectDevice(deviceId)
        .catch(() => {
          isConnected = false
        })
    await handoffAddedLightToDetail(device, connect, () => {
      // Read after the connection attempt. If that failed, 'ble' and 'skipped' turn into
      // 'out-of-reach', while 'connected' stays, since the strip has its Wi-Fi.
      const isReachable = isConnected || outcome === 'connected'
      if (isStillHere()) openLight(device, isReachable ? outcome : 'out-of-reach')
    })
  }

  function openLight({ id, displayName: name }: LocalDevice, outcome: Outcome) {
    notify(tx(outcomeTexts[outcome], { name }), {
      variant: outcome === 'out-of-reach' ? 'warning' : 'success',
    })
    set({ isOpen: false })
    surroundings.openLight(id)
  }

  // Takes the device from the step at the time it runs. In a stage without a device it does
  // nothing, and while other work is running, work turns it away.
  const continueSavedDevice = (outcome: Outcome) =>
    work(async (isStillHere) => {
      const { step } = get()
      if ('device' in step) await handOff(step.device, outcome, isStillHere)
    })

  return {
    store,

    // Looks the device up afresh in the hub's list and returns quietly if it has gone from there.
    // Failures here are reported directly, not through work, so adding stays untouched.
    async choose(peripheralId: string) {
      const { discovered, accountHardwareIds, stopScan } = hub()
      const peripheral = discovered.find((found) => found.peripheralId === peripheralId)
      if (!peripheral) return
      // The address is needed for the check against the account just below and for the later cloud
      // lookup, so a device without one doesn't get as far as the sheet.
      if (!peripheral.hardwareMac) return report(new Error('ble_hardware_mac_missing'))
      if (isAdded(peripheral.hardwareMac, accountHardwareIds))
        return notify(tx('management.alreadyAdded'), { variant: 'info' })

      forgetRequests()
      // Resets what belongs to one device. areaId and homeVisible are left alone, so the last
      // choice carries over to the next device.
      const select = (selected: ScannedPeripheral) =>
        set({
          peripheral: selected,
          isOpen: true,
          step: { stage: 'details' },
          name: suggestedName(selected),
          pin: '',
          pinError: null,
          wifiBusy: false,
          wifiSucceeded: false,
        })
      await beginDeviceOnboarding(peripheral, select, stopScan).catch(report)
    },

    // '12a-345' loses its other characters to become '12345' and is then cut to '1234'. Typing
    // also removes the old error.
    typePin: (text: string) => set({ pin: text.replace(/\D/g, '').slice(0, 4), pinError: null }),

    async confirmAdd() {
      const { peripheral, name, homeVisible, pin } = get()
      if (!peripheral) return
      const isIrrigation = isIrrigationController(peripheral)
      // A controller's PIN is either empty or four digits long. '12' is reported before work
      // begins, so neither the scan nor the hub is touched.
      if (isIrrigation && pin !== '' && pin.length !== 4) return report(new Error('invalid_legacy_pin'))

      await work(async (isStillHere) => {
        await hub().stopScan()
        // Ends this step with a candidate to confirm; the device is added later, by
        // confirmCloudBinding. Devices without cloud binding go on to be added right here.
        if (requiresCloudBinding(peripheral)) return lookUp(peripheral)
        // When no PIN applies, the spread of false adds nothing, so the legacyPin key is absent
        // rather than empty.
        const device = await hub().addDevice({
          peripheral,
          name,
          areaId: knownAreaId(surroundings.areas(), get().areaId),
          homeVisible,
          ...(isIrrigation && pin !== '' && { legacyPin: pin }),
        })
        // The device is saved by now. Somebody who has left gets no notice and isn't pulled to its
        // screen.
        if (!isStillHere()) return
        if (device.kind === 'light-strip') return continueWith(device, isStillHere)
        notify(tx('management.addedViaBle', { name: device.displayName }))
        set({ isOpen: false })
        surroundings.openIrrigationDevice(device.id)
      })
    },

    confirmCloudBinding: () =>
      work(async (isStillHere) => {
        const { peripheral, step } = get()
        if (!peripheral || step.stage !== 'cloud-confirm') return
        // The refresh isn't awaited, so the failure reaches work, and with it the user, without
        // delay.
        const { device, isConnected } = await bindAndSave(peripheral, step.candidate).catch((failure) => {
          // The garden may have the strip all the same: whoever gives up here finds it there.
          void hub().refreshDevices()
          throw failure
        })
        // Comes before the check for the user's presence, because the binding is finished either
        // way and its ids must not serve the next device.
        forgetRequests()
        if (!isStillHere()) return
        if (isConnected) await continueWith(device, isStillHere)
        else openLight(device, 'out-of-reach')
      }),

    finishWifi() {
      void hub().refreshDevices()
      return continueSavedDevice('connected')
    },
    skipWifi: () => continueSavedDevice('skipped'),

    /** Whether the sheet may close. */
    requestClose(): boolean {
      const { step, adding, wifiBusy, wifiSucceeded } = get()
      const action = addDeviceSheetCloseAction({ stage: step.stage, adding, wifiBusy })
      if (action === 'continue-saved-device') {
        void continueSavedDevice(wifiSucceeded ? 'connected' : 'skipped')
      }
      return action === 'cancel-add'
    },

    /** The user has closed the sheet. */
    async cancelAdd() {
      // The step goes back to details before scanning resumes, so no candidate or device from the
      // cancelled attempt is left in the store.
      set({ isOpen: false, peripheral: null, pinError: null, step: { stage: 'details' } })
      forgetRequests()
      const isStillHere = keepWatch()
      await hub()
        .startScan()
        .catch((failure) => {
          if (isStillHere()) report(failure)
        })
    },
  }
}

/**
 * Stands below its user, which works because openLight reads it only when called, after the module
 * has loaded. The const assertion keeps the values as literal message keys for tx.
 */
const outcomeTexts = {
  ble: 'management.addedViaBle',
  connected: 'management.addedWifiConnected',
  skipped: 'management.addedWifiSkipped',
  'out-of-reach': 'management.addedOutOfReach',
} as const
