// For tests: a simulated controller in reach of the real Bluetooth central.

import { SharedBleCentral } from '../../ble'
import type { ScannedPeripheral } from '../../ble/advertisement'
import { tidroBleDriver, tidroDiscoveryIdentity } from '../../irrigation/session/driver'
import { LegacyPinAuthenticator } from '../../irrigation/session/pin-authenticator'
import { TidroSessionController, type TidroSessionOptions } from '../../irrigation/session/session-controller'
import type { TidroSessionEvent } from '../../irrigation/session/session-events'
import type { TidroSessionTarget } from '../../irrigation/session/session-snapshot'
import { SimulatedRadio } from '../radio/radio'
import {
  SimulatedIrrigationController,
  type SimulatedIrrigationControllerOptions,
} from './irrigation-controller'

export { finished } from '../simulated-time.fixture'

export const localDeviceId = 'valves'

/** The user enters the given PINs, one after the other, and then gives up. */
export function irrigatedGarden(options?: SimulatedIrrigationControllerOptions, enteredPins: string[] = []) {
  // The radio takes the place of the platform's Bluetooth manager, so scanning and connecting go
  // through the central's own code.
  const radio = new SimulatedRadio()
  const controller = new SimulatedIrrigationController(options)
  radio.add(controller)
  const central = new SharedBleCentral({ manager: radio, diagnostics: { record() {} } })
  central.registerDriver(tidroBleDriver)

  // Handed out with the rest, so a test can put a PIN here beforehand or see which one was kept.
  const keptPins = new Map<string, string>()
  const authenticator = new LegacyPinAuthenticator(
    {
      get: async (alias) => keptPins.get(alias) ?? null,
      setTidroPin: async (alias, pin) => void keptPins.set(alias, pin),
      remove: async (alias) => void keptPins.delete(alias),
    },
    { request: async () => enteredPins.shift() ?? null },
  )
  // Each call gives a new session on the same central and the same kept PINs. The listener is in
  // place before the session is returned, so events from `connect()` onwards are collected.
  // Options in `more` win over the authenticator given here.
  const openSession = (more: Partial<TidroSessionOptions> = {}) => {
    const session = new TidroSessionController(central, { authenticator, ...more })
    const events: TidroSessionEvent[] = []
    session.subscribe((event) => events.push(event))
    return { session, events }
  }
  return { radio, controller, central, keptPins, openSession }
}

/** What a scan finds, as the target of a connection. */
export async function findController(central: SharedBleCentral): Promise<TidroSessionTarget> {
  // Settles with the first device found; later ones change nothing, since a promise resolves once.
  // With no device in reach it stays pending.
  const found = await new Promise<ScannedPeripheral>((onDevice) => void central.startScan({ onDevice }))
  await central.stopAllScans()
  const identity = tidroDiscoveryIdentity(found)
  // A device that isn't recognised from its advertisement fails here instead of giving a target
  // that can't be used.
  if (!identity) throw new Error('irrigation_controller_not_found')
  return {
    localDeviceId,
    peripheral: found,
    advertised: identity.advertised,
    hardwareId: found.hardwareMac,
    cachedSettings: null,
  }
}
