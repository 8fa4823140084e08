/*
 * Supplies the Chinese texts for controller titles, a strip name and failed control.
 */
import type { Catalog } from '../message-key'

export const devices: Catalog['devices'] = {
  controllerTitle: '{{model}} 控制器',
  orvoBleStrip: 'ORVO-BLE 灯带',
  operationFailed: '设备控制失败',
}
