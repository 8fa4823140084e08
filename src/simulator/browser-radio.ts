// A browser has no Bluetooth that the app could use, so simulated devices stand in range instead. Importing this file
// puts them there: their code is loaded after the app's first picture, or when the app first uses Bluetooth.

import { installBluetoothManager } from '../platform/bluetooth.web'
import { loadPatiently } from '../platform/wait'
import { laterRadio } from './radio/later-radio'

const loadDevices = async () =>
  (await loadPatiently(() => import('./browser-garden'), Number.POSITIVE_INFINITY)).radio

// On a slow machine the first picture takes its time.
const loadAfterMs = 2000

installBluetoothManager(laterRadio(loadDevices))
setTimeout(loadDevices, loadAfterMs)
