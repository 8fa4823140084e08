/**
 * English device names and one control failure; `controllerTitle` puts the model before the word
 * “controller”.
 */
export const devices = {
  controllerTitle: '{{model}} controller',
  orvoBleStrip: 'ORVO-BLE strip',
  operationFailed: "Couldn't control the device",
}
