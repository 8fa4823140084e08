// A browser has no Bluetooth that the app could use, so these devices stand in range instead. Importing this
// file puts them there.

import { installBluetoothManager } from '../platform/bluetooth.web'
import { SimulatedIrrigationController } from './irrigation-controller'
import { SimulatedLightStrip } from './light-strip'
import { SimulatedRadio } from './radio'

// About as long as a phone and a device nearby take for one exchange.
const latencyMs = 30

const radio = new SimulatedRadio({ latencyMs })
radio.add(new SimulatedLightStrip())
radio.add(new SimulatedIrrigationController())
installBluetoothManager(radio)
