// What the rest of the app sees of the connection to a controller.

import type { BleAdvertisement } from '../../ble'
import type { AdvertisedTidroDevice, TidroModelCapabilities } from '../model/controller-model'
import type { TidroProgram } from '../model/programs/program'
import type { TidroRuntimeSnapshot } from '../model/runtime'
import type { TidroSessionState } from '../model/session-state'
import type { TidroSettingsField, TidroSettingsSnapshot } from '../model/settings'
import type { TidroHardwareIdentity } from './hardware-identity'

/** What a session connects to. */
export type TidroSessionTarget = {
  localDeviceId: string
  peripheral: BleAdvertisement
  advertised: AdvertisedTidroDevice
  /** The controller's MAC address. Its PIN is kept under it. */
  hardwareId: string | null
  /** Shown until the controller answers. */
  cachedSettings: TidroSettingsSnapshot | null
  /** The program that the controller runs, as far as the phone knows. */
  knownProgram?: TidroProgram | null
  /** A guest's phone changes nothing, not even the clock. */
  isReadOnly?: boolean
}

/** A snapshot never changes; every change makes a new one. */
export type TidroSessionSnapshot = {
  state: TidroSessionState
  localDeviceId: string | null
  peripheralId: string | null
  /** The peripheral id and the link's generation, joined by a colon. Null until the link is up. */
  sessionId: string | null
  advertised: AdvertisedTidroDevice | null
  firmwareVersion: string
  /** How strong the phone hears the controller, in dBm; null while nobody knows. */
  rssi: number | null
  identity: TidroHardwareIdentity
  deviceCapabilities: TidroModelCapabilities | null
  /** Null until the controller has been asked. */
  protocolCapabilities: TidroProtocolCapabilities | null
  /** Null while nobody knows. */
  passwordConfigured: boolean | null
  settings: TidroSettingsSnapshot | null
  /** Of the settings, those that the controller has told or taken on this link. Another phone may have changed the rest. */
  freshSettings: readonly TidroSettingsField[]
  /** Null until the controller has told it on this link. */
  runtime: TidroRuntimeSnapshot | null
  /** Sites that may be open or closed, whatever `runtime` says: the answer to a command was lost. */
  uncertainSiteMask: number
  /** What was known of the valves when an earlier link ended: water runs on without one. */
  earlierValves: Pick<TidroSessionSnapshot, 'runtime' | 'uncertainSiteMask'> | null
  /** Why the last attempt to connect failed, or why the link was lost. */
  error: string | null
}

/** What the firmware answers: true once it did, false once it refused, null while nobody knows. */
export type TidroProtocolCapabilities = {
  firmwareVersion: string
  passwordReadback: boolean | null
  settingsReadback: boolean | null
  programReadback: boolean | null
  stableHardwareIdentity: boolean
  identityQuality: TidroHardwareIdentity['quality']
  legacyPin: true
}
