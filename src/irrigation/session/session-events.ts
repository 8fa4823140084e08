import type { TidroProgram } from '../model/programs/program'
import type { TidroRuntimeSnapshot } from '../model/runtime'
import type { TidroSettingsChanges, TidroSettingsSnapshot } from '../model/settings'
import type { TidroRecord } from '../model/watering-record'
import type { TidroSessionSnapshot } from './session-snapshot'

/** No event carries a PIN. */
export type TidroSessionEvent =
  | { type: 'snapshot'; snapshot: TidroSessionSnapshot }
  | { type: 'observation'; observation: TidroSessionObservation }
  /** The link was lost although nobody asked for its end. */
  | { type: 'reconnect-requested'; reason: Error | null }
  /** Something failed that the work in hand can do without. */
  | { type: 'protocol-error'; error: unknown }
  | { type: 'battery-alert'; code: 1; level: 'low' }
  | { type: 'battery-alert'; code: 2; level: 'critical' }

export type TidroSessionListener = (event: TidroSessionEvent) => void

/** Something learned from the controller. `observedAt` is in epoch milliseconds. */
export type TidroSessionObservation = TidroFinding & { observedAt: number }

/** "reported" was read from the controller; "acknowledged" was written and accepted. */
export type TidroFinding =
  | { category: 'settings'; quality: 'reported'; settings: TidroSettingsSnapshot }
  | {
      category: 'settings'
      quality: 'acknowledged'
      settings: TidroSettingsSnapshot
      changes: TidroSettingsChanges
    }
  | { category: 'runtime'; quality: 'reported'; runtime: TidroRuntimeSnapshot }
  | {
      category: 'runtime'
      quality: 'acknowledged'
      runtime: TidroRuntimeSnapshot
      zoneAction: TidroZoneAction
    }
  /** Null when the controller has no usable program. `isOwn`: the phone had just written it. */
  | { category: 'program'; quality: 'reported'; program: TidroProgram | null; isOwn?: true }
  | { category: 'program'; quality: 'acknowledged'; program: TidroProgram }
  /** One was written, and nobody knows whether the controller took it. */
  | { category: 'program'; quality: 'uncertain'; program: null }
  | { category: 'records'; quality: 'reported'; records: TidroRecord[] }
  /** `credentialPersisted`: the session has stored the new PIN. */
  | { category: 'password'; quality: 'acknowledged'; configured: true; credentialPersisted: boolean }

export type TidroZoneAction =
  { zone: number; on: true; durationSeconds: number } | { zone: number; on: false }
