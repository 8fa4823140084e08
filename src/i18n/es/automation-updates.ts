/*
 * Spanish wording for schedule changes on their way to devices: what needs attention, what is
 * being sent, and the result of a retry. Sending and confirming are kept apart throughout, since a
 * submitted change still waits for the device.
 */
import type { Catalog } from '../message-key'

/**
 * Counts mostly follow a colon, so 1 and 5 need no separate singular. `batchResult` takes two
 * counts: 3 and 1 give “Enviados: 3. Sin completar: 1.”, and the last sentence still says that
 * confirmation is pending. `actionNamed` joins a name to an action label, as in “Porche: Ver”.
 */
export const automationUpdates: Catalog['automationUpdates'] = {
  title: 'Cambios en los horarios',
  needsAttention: 'Dispositivos que requieren atención: {{count}}',
  updating: 'Enviando cambios a dispositivos: {{count}}',
  upToDate: 'Todos los dispositivos están al día',
  view: 'Ver',
  scope: 'Al reintentar se actualizan todos los horarios de ese dispositivo.',
  refresh: 'Actualizar estado',
  processing: 'Procesando…',
  openDevice: 'Ver dispositivo',
  openDeviceNamed: 'Ver dispositivo: {{name}}',
  actionNamed: '{{name}}: {{action}}',
  related: 'Horarios: {{names}}',
  allRelated: 'Ver todos los horarios ({{count}})',
  collapse: 'Ocultar los horarios',
  submitting: 'Enviando los cambios…',
  retryFailed: 'Reintentar los que fallaron ({{count}})',
  batchResult:
    'Enviados: {{submitted}}. Sin completar: {{failed}}. Falta la confirmación de los dispositivos.',
  cardStatus: 'Cambio sin confirmar en el dispositivo',
  cardStatusNamed: '{{name}}, ver el estado del horario',
}
