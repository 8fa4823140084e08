// A browser has no Bluetooth that the app could use, so these devices stand in range instead. Importing this
// file puts them there.

import { installBluetoothManager } from '../platform/bluetooth.web'
import { installEspTouch } from '../platform/esp-touch.web'
import { installLightOta } from '../platform/light-ota.web'
import { createSimulatedEspTouch } from './esp-touch'
import { SimulatedIrrigationController } from './irrigation-controller'
import { createSimulatedLightOta } from './light-ota'
import { SimulatedLightStrip } from './light-strip'
import { SimulatedRadio } from './radio'

// About as long as a phone and a device nearby take for one exchange.
const latencyMs = 30

const radio = new SimulatedRadio({ latencyMs })
const strip = new SimulatedLightStrip()
radio.add(strip)
const irrigation = new SimulatedIrrigationController()
radio.add(irrigation)
installBluetoothManager(radio)
installLightOta(createSimulatedLightOta({ strips: [strip] }))
installEspTouch(createSimulatedEspTouch())

/** Whoever tries the app can let them fail, from the browser's console or a test: `simulatedDevices.strip.goSilent()`. */
const simulatedDevices = { radio, strip, irrigation }
export type SimulatedDevices = typeof simulatedDevices
Object.assign(globalThis, { simulatedDevices })
