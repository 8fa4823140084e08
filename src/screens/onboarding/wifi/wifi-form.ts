// The form that gives a light strip its network. The strip tries it as a candidate and keeps it only once it works.

import { createStore } from 'zustand/vanilla'
import {
  type CommandAction,
  type CommandParameters,
  WifiProvisioningController,
} from '../../../device-control'
import type { DeviceHub } from '../../../device-hub'
import type { MessageKey } from '../../../i18n'
import { validateWifiNetworkCredentials } from '../../../light-protocol'
import { getCurrentWifiSsid } from './current-wifi-ssid'
import { isTryingNetwork, stateFromReceipt, type WifiSnapshot } from './wifi-state'

export type WifiFormState = {
  snapshot: WifiSnapshot
  ssid: string
  password: string
  /** Grows whenever the password is emptied, so that the next one starts hidden. */
  passwordTurn: number
  isHiddenNetwork: boolean
  isReadingSsid: boolean
  ssidHint: MessageKey | null
  isCancelling: boolean
  /** The strip has told its state. */
  isReady: boolean
  /** What was typed can't be a network's name and password, so nothing was sent. */
  isRefused: boolean
}

type WifiAction = Extract<CommandAction, `light.wifi.${string}`>

export const isWifiFormBusy = ({ snapshot, isCancelling }: WifiFormState): boolean =>
  snapshot.loading || snapshot.submitting || isTryingNetwork(snapshot) || isCancelling

export type WifiForm = ReturnType<typeof createWifiForm>

export function createWifiForm({
  deviceId,
  canEdit,
  execute,
  readPhoneSsid = getCurrentWifiSsid,
  createController = (repository) => new WifiProvisioningController(repository),
}: {
  deviceId: string
  canEdit: boolean
  execute: DeviceHub['execute']
  readPhoneSsid?: (interactive: boolean) => Promise<string | null>
  createController?: (
    repository: ConstructorParameters<typeof WifiProvisioningController>[0],
  ) => WifiProvisioningController
}) {
  const store = createStore<WifiFormState>()(() => ({
    snapshot: beforeFirstRead,
    ssid: '',
    password: '',
    passwordTurn: 0,
    isHiddenNetwork: false,
    isReadingSsid: false,
    ssidHint: null,
    isCancelling: false,
    isReady: false,
    isRefused: false,
  }))
  const { getState: get, setState: set } = store
  let controller: WifiProvisioningController | null = null
  let isReadingState = false
  let hasTold = false

  const send = async <Action extends WifiAction>(action: Action, parameters: CommandParameters[Action]) =>
    stateFromReceipt(await execute({ deviceId }, action, parameters))

  const repository = {
    async read() {
      const state = await send('light.wifi.provisioning.read', {})
      hasTold = true
      return state
    },
    configure: (credentials: CommandParameters['light.wifi.provisioning.configure']) =>
      send('light.wifi.provisioning.configure', credentials),
    cancel: () => send('light.wifi.provisioning.cancel', {}),
  }

  const emptyPassword = () => set({ password: '', passwordTurn: get().passwordTurn + 1 })

  async function readState() {
    const current = controller
    if (!current || isReadingState) return
    isReadingState = true
    hasTold = false
    set({ isReady: false, isRefused: false })
    await current.initialize()
    // A strip that has lost its power knows of no attempt any more. Nobody has begun a newer one.
    if (hasTold && current.snapshot.errorMessage !== null && current.snapshot.state?.attemptId === 0) {
      await current.initialize()
    }
    if (current !== controller) return
    isReadingState = false
    // What became of an earlier attempt doesn't keep the strip from a new one.
    set({ isReady: hasTold })
  }

  /** Whether it filled the field. The user may have typed a name meanwhile: a silent read leaves that alone. */
  async function readSsid(interactive: boolean): Promise<boolean> {
    set({ isReadingSsid: true })
    try {
      const ssid = await readPhoneSsid(interactive)
      if (ssid && (interactive || get().ssid === '')) {
        set({ ssid, ssidHint: null })
        return true
      }
      if (interactive) set({ ssidHint: 'light.wifi.noSsid' })
    } catch (failure) {
      if (interactive) set({ ssidHint: hintFor(String(failure)) })
    } finally {
      set({ isReadingSsid: false })
    }
    return false
  }

  return {
    store,
    readState,
    readSsid,

    /** Gives the function that ends it. A network that the strip still tries is given up then. */
    start() {
      const started = createController(repository)
      controller = started
      const unsubscribe = started.subscribe((snapshot) => set({ snapshot }))
      void readState()
      if (canEdit && get().ssid === '') void readSsid(false)

      return () => {
        unsubscribe()
        controller = null
        isReadingState = false
        void started.close().finally(() => started.dispose())
      }
    },

    async submit() {
      const { ssid, password, isHiddenNetwork: hidden, isReady } = get()
      if (!controller || !isReady) return
      set({ isRefused: validateWifiNetworkCredentials({ ssid, password }) !== null })
      await controller.submit({ ssid, password, hidden })
      emptyPassword()
    },

    async cancel() {
      set({ isRefused: false })
      await controller?.cancel()
    },

    /** Whether the strip has given up the network, so that the form may be left. */
    async cancelForGood(): Promise<boolean> {
      const current = controller
      if (!current || get().isCancelling) return false
      set({ isCancelling: true, isRefused: false })
      emptyPassword()
      await current.cancel()
      set({ isCancelling: false })
      const { submitting, state, errorMessage } = current.snapshot
      return current === controller && !submitting && !state?.hasCandidate && errorMessage === null
    },

    emptyPassword,
  }
}

const beforeFirstRead: WifiSnapshot = {
  state: null,
  errorMessage: null,
  loading: true,
  submitting: false,
  succeeded: false,
  currentAttemptId: null,
}

function hintFor(failure: string): MessageKey {
  if (failure.includes('permission_denied')) return 'light.wifi.noPermission'
  if (failure.includes('native_module_unavailable')) return 'light.wifi.moduleMissing'
  return 'light.wifi.readFailed'
}
