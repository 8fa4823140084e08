/*
 * Spanish device names, with the model filled into the controller title, plus the control failure
 * text.
 */
import type { Catalog } from '../message-key'

export const devices: Catalog['devices'] = {
  controllerTitle: 'Controlador {{model}}',
  orvoBleStrip: 'Tira ORVO-BLE',
  operationFailed: 'No se pudo controlar el dispositivo',
}
