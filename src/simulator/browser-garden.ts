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
radio.add(strip)
const irrigation = new SimulatedIrrigationController()
keepWatering(irrigation)
radio.add(irrigation)
installBluetoothManager(radio)
installLightOta(createSimulatedLightOta({ strips: [strip] }))
installEspTouch(createSimulatedEspTouch())

/** Closing the page closes the app, not the valves. */
function keepWatering(controller: SimulatedIrrigationController) {
  const key = 'simulated irrigation controller'
  const saved = sessionStorage.getItem(key)
  if (saved) controller.resume(JSON.parse(saved))
  addEventListener('pagehide', () => sessionStorage.setItem(key, JSON.stringify(controller.save())))
}

/** Whoever tries the app can let them fail, from the browser's console or a test: `simulatedDevices.strip.goSilent()`. */
const simulatedDevices = { radio, strip, irrigation }
export type SimulatedDevices = typeof simulatedDevices
Object.assign(globalThis, { simulatedDevices })
