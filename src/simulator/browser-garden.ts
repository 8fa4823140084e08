// The devices that stand in a browser's range. Importing this file puts them there.

import { installBluetoothManager } from '../platform/bluetooth.web'
import { installEspTouch } from '../platform/esp-touch.web'
import { installLightOta } from '../platform/light-ota.web'
import { createSimulatedEspTouch } from './esp-touch'
import { SimulatedIrrigationController } from './irrigation-controller/irrigation-controller'
import { createSimulatedLightOta } from './light-strip/light-ota'
import { SimulatedLightStrip } from './light-strip/light-strip'
import { SimulatedRadio } from './radio/radio'

// About as long as a phone and a device nearby take for one exchange.
const latencyMs = 30

export const radio = new SimulatedRadio({ latencyMs })
const strip = new SimulatedLightStrip()
const irrigation = new SimulatedIrrigationController()
keepState('light strip', strip)
keepState('irrigation controller', irrigation)
radio.add(strip)
radio.add(irrigation)
installBluetoothManager(radio)
installLightOta(createSimulatedLightOta({ strips: [strip] }))
installEspTouch(createSimulatedEspTouch())

/** Closing the page closes the app, and leaves the lights on and the valves open. */
function keepState<Saved>(name: string, device: { save(): Saved; resume(saved: Saved): void }) {
  const key = `simulated ${name}`
  const saved = sessionStorage.getItem(key)
  if (saved) device.resume(JSON.parse(saved))
  addEventListener('pagehide', () => sessionStorage.setItem(key, JSON.stringify(device.save())))
}

/** Whoever tries the app can let them fail, from the browser's console or a test: `simulatedDevices.strip.goSilent()`. */
const simulatedDevices = { radio, strip, irrigation }
export type SimulatedDevices = typeof simulatedDevices
Object.assign(globalThis, { simulatedDevices })
