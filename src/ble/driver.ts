import type { BleCharacteristicRef } from '../platform/bluetooth'
import type { BleAdvertisement } from './advertisement'
import type { BleSessionTransport } from './sessions/session-transport'

/** How the app recognises and prepares one kind of Bluetooth device. */
export type BleDriver = {
  /** Compared trimmed and in lower case. */
  id: string
  kind: string
  /** Whether a device found through this driver may be added without the cloud knowing it. */
  cloudBindingRequirement: 'required' | 'local-exempt'
  /** Decides between drivers that are equally confident; higher first, 0 when left out. */
  priority?: number
  gatt: {
    requiredServices: readonly string[]
    requiredCharacteristics: readonly BleCharacteristicRef[]
  }
  /** True means a confidence of 50. */
  match(advertisement: BleAdvertisement): BleDriverClaim | boolean | null | undefined
  lifecycle?: BleDriverLifecycle
}

export type BleDriverLifecycle = {
  /** These three prepare a fresh link, in this order; a failure fails the connection. */
  authenticate?(context: BleConnectionContext): unknown
  negotiate?(context: BleConnectionContext): unknown
  initialize?(context: BleConnectionContext): unknown
  onAppStateChange?(context: BleConnectionContext, appState: string): unknown
  /** Not called after a failed connection attempt. The error is a `BleFoundationError` for a lost link. */
  onDisconnected?(context: BleConnectionContext, error: Error): unknown
}

export type BleDriverClaim = {
  /** 0 to 100; 50 when left out. */
  confidence?: number
  /** Six upper-case pairs joined by colons. */
  hardwareMac?: string | null
  modelHint?: string | null
}

export type BleDriverMatch = BleDriverClaim & { driver: BleDriver; confidence: number }

export type BleConnectionContext = {
  peripheral: BleAdvertisement
  transport: BleSessionTransport
  generation: number
}
