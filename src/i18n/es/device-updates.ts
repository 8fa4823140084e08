/*
 * Spanish text for following group and schedule changes as they are sent to devices, from sending
 * through unconfirmed, failed or offline to confirmed. Short status labels sit beside longer
 * explanations of what a sync will touch. Names and statuses enter through placeholders, so word
 * order can change but placeholder names cannot.
 */
import type { Catalog } from '../message-key'

/**
 * Both scope texts warn that a sync reaches beyond the item on view: group settings for all lights
 * of the controller, and all its schedules, including those of other zones. A name of Patio with
 * the unconfirmed label gives "Patio · Sin confirmar".
 */
export const deviceUpdates: Catalog['deviceUpdates'] = {
  title: 'Cambios en dispositivos',
  close: 'Cerrar',
  groups: 'Ajustes de grupos',
  schedules: 'Ajustes de horarios',
  itemStatus: '{{name}} · {{status}}',
  updating: 'Enviando cambios',
  needsAttention: 'Cambios por revisar',
  openNamed: '{{name}}, ver los cambios en dispositivos',
  openHint: 'Muestra los detalles y lo que puedes hacer',
  updatingStatus: 'Enviando cambios',
  unconfirmed: 'Sin confirmar',
  readFailed: 'No se pudo leer',
  setupNeeded: 'Falta configurar',
  membersChanged: 'Revisa los grupos',
  failed: 'Cambio sin completar',
  offline: 'Dispositivo sin conexión',
  offlineMessage:
    'El dispositivo no tiene conexión y no ha confirmado los últimos ajustes. Recupera la conexión y actualiza el estado.',
  groupScope: 'Al sincronizar se actualizan los ajustes de grupo de todas las luces de este controlador.',
  scheduleScope:
    'Al sincronizar se actualizan todos los horarios de este controlador, también los de otras zonas.',
  refreshSchedules: 'Actualizar el estado de los horarios',
  groupNotReady: 'Ajustes del grupo sin aplicar',
  confirmed: 'Cambios confirmados por los dispositivos',
  nothingLeft: 'No queda nada por revisar',
}
