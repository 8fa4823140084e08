/*
 * Puts a simulated strip behind the app's own Bluetooth central and driver runtime, so tests
 * exercise the real path down to the bytes. A test can begin with the strip merely in range, with
 * a full session, or with a bare link. The last two build on the first and start recording only
 * once connected, so requests sent while connecting aren't in their lists.
 */
import { type BleDriver, SharedBleCentral } from '../ble'
import { LightBleDriverRuntime } from '../device-control/light-ble/driver'
import { type OrvoBleFrame, OrvoBleFrameReassembler, OrvoBleFrameStreamDecoder } from '../light-protocol'
import { SimulatedLightStrip, type SimulatedLightStripOptions } from './light-strip/light-strip'
import { SimulatedRadio } from './radio/radio'

/** A strip near the phone, and all that the app needs to reach it. */
export function stripInRange(options: SimulatedLightStripOptions = {}) {
  const strip = new SimulatedLightStrip(options)
  const radio = new SimulatedRadio()
  radio.add(strip)
  const central = new SharedBleCentral({ manager: radio, diagnostics: { record: () => {} } })
  const runtime = new LightBleDriverRuntime(central)
  // A fixed zone keeps the results the same on every machine.
  runtime.setTimeZoneResolver(() => 'Europe/Madrid')
  const unregister = runtime.register()
  return { strip, radio, central, runtime, unregister }
}

/** With its session, and the requests that it gets from now on. */
export async function connectedStrip(options?: SimulatedLightStripOptions) {
  const garden = stripInRange(options)
  const { session } = await garden.runtime.connect(garden.strip.id)
  return { ...garden, session, requests: recordRequests(garden.strip) }
}

/** Only the link stands: nobody has greeted the strip. */
export async function linkedStrip(options?: SimulatedLightStripOptions) {
  const garden = stripInRange(options)
  garden.central.registerDriver(silentDriver)
  const { transport } = await garden.central.connect({
    peripheralId: garden.strip.id,
    driverId: silentDriver.id,
  })
  return { ...garden, transport, requests: recordRequests(garden.strip) }
}

/**
 * Matches no peripheral and demands no services, so it is used only where a connection asks for it
 * by id.
 */
const silentDriver: BleDriver = {
  id: 'silent',
  kind: 'light-strip',
  cloudBindingRequirement: 'local-exempt',
  gatt: { requiredServices: [], requiredCharacteristics: [] },
  match: () => null,
}

/**
 * Wraps the strip's `write` and returns a list that keeps growing. One request may come in several
 * writes, so bytes pass through the decoder and the reassembler, and only a complete frame is
 * added.
 */
function recordRequests(strip: SimulatedLightStrip): OrvoBleFrame[] {
  const requests: OrvoBleFrame[] = []
  const decoder = new OrvoBleFrameStreamDecoder()
  const reassembler = new OrvoBleFrameReassembler()
  // Keeps the original, bound to its strip, before it is replaced; otherwise the wrapper would
  // call itself.
  const write = strip.write.bind(strip)
  strip.write = (service, characteristic, value) => {
    for (const piece of decoder.push(value)) {
      const frame = reassembler.add(piece)
      if (frame) requests.push(frame)
    }
    return write(service, characteristic, value)
  }
  return requests
}
