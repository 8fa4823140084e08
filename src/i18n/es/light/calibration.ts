/*
 * Spanish texts for measuring a light strip again after it was cut or lengthened. They follow one
 * path: connect, read the saved length, step the number of cut units, let the device show where
 * the strip ends, then save or go on adjusting. A second group covers what can go wrong on that
 * path, from a command that was not sent to a result that stays unknown. These mostly send the
 * user back to reading the device's state, because a save without confirmation is not repeated by
 * itself.
 */
import type { Catalog } from '../../message-key'

/**
 * Placeholder names must stay as they are, since i18next fills them by name. In `stepHint` the
 * text itself adds "mm", so `length` has to be a bare number there: 50 gives "(50 mm)".
 * `savedLength` and `unitsAndLength` add no unit, so a length put beside them must bring its own.
 * The `_one` forms read like their bare partners because the label stands before the number:
 * "Unidades de corte: 1" and "Unidades de corte: 8" need no other noun. The lower limit 1 in
 * `inputError` is fixed text, while the upper one comes in as `max`.
 */
export const calibration: Catalog['light']['calibration'] = {
  title: 'Longitud de la tira',
  entryHint: 'Ajústala después de cortar o alargar la tira',
  savedLength: 'Longitud guardada',
  settingLength: 'Nueva longitud',
  unitsAndLength_one: 'Unidades: {{count}} · {{length}}',
  unitsAndLength: 'Unidades: {{count}} · {{length}}',
  readAfterConnection: 'Conecta para leerla',
  cutUnits_one: 'Unidades de corte: {{count}}',
  cutUnits: 'Unidades de corte: {{count}}',
  loading: 'Leyendo el dispositivo',
  cutUnitInput: 'Unidades de corte',
  shorten: 'Quitar una unidad de corte',
  lengthen: 'Añadir una unidad de corte',
  stepHint: 'Cada paso es 1 unidad de corte ({{length}} mm)',
  stepUnknown: 'Cada paso es 1 unidad de corte',
  inputError: 'Escribe un número de unidades entre 1 y {{max}}',
  start: 'Ver dónde termina',
  previewing: 'Mostrando',
  question: '¿La luz que parpadea está en el extremo real de la tira?',
  remaining_one: 'Tiempo restante según el dispositivo: {{seconds}} s',
  remaining: 'Tiempo restante según el dispositivo: {{seconds}} s',
  save: 'Es correcto, guardar',
  saving: 'Guardando',
  continueAdjusting: 'No está en el extremo, seguir ajustando',
  cancel: 'Cancelar',
  working: 'Sincronizando con la tira. Espera…',
  expired: 'La vista previa terminó y se volvió a leer la longitud. Ajústala y pruébala de nuevo.',
  cancelled: 'Vista previa cancelada. El dispositivo recuperó la longitud guardada.',
  restartHint: 'Falta comprobar si la longitud se guardó. Cancela la vista previa antes de volver a ajustar.',
  waitForPreview:
    'El dispositivo aún muestra una vista previa. Espera a que termine y vuelve a leer el estado.',
  errorTitle: 'No se pudo confirmar el estado del dispositivo',
  errorBody:
    'Vuelve a leer el estado. Un guardado sin confirmar no se repite solo. Si hay una vista previa activa, cancélala antes de ajustar.',
  unsupportedBody:
    'No se leyeron datos de corte válidos. Vuelve a leer. El dispositivo debe poder mostrar el extremo por unidades de corte.',
  refresh: 'Volver a leer el estado',
  connectTitle: 'Se necesita conexión Bluetooth',
  connectBody:
    'Mantén la tira encendida y cerca. Al conectar se lee la longitud guardada. Si la conexión se cortó durante una vista previa, hay que repetirla.',
  connect: 'Conectar la tira',
  connecting: 'Conectando…',
  connectFailed: 'No se pudo conectar. Revisa la corriente y el Bluetooth, acércate e inténtalo de nuevo.',
  guestBody: 'Los invitados pueden ver la longitud guardada, pero no probarla ni cambiarla.',
  waitTitle: 'Espera a que termine la operación actual',
  waitBody: 'La tira se está sincronizando. Cuando termine, cancela la vista previa y vuelve.',
  leaveTitle: '¿Cancelar la vista previa y recuperar la longitud guardada?',
  leaveBody:
    'Primero se cancela la vista previa y se comprueba la longitud. Si no se puede confirmar, esta página sigue abierta para que vuelvas a leerla.',
  keepCalibrating: 'Seguir con la vista previa',
  cancelAndLeave: 'Cancelar y salir',
  previewNotActive:
    'El dispositivo respondió, pero la lectura no confirmó la vista previa. Vuelve a leer el estado. La longitud no se guardó.',
  deviceRejected:
    'La tira rechazó la operación. Vuelve a leer su estado y revisa el modelo y la longitud antes de reintentar.',
  notSent:
    'No se pudo enviar el comando por Bluetooth. Comprueba que esta tira esté conectada, acércate y vuelve a conectarla.',
  connectionChanged:
    'La conexión Bluetooth cambió y la operación se detuvo. Vuelve a leer el estado antes de reintentar.',
  noAcknowledgement:
    'La tira no envió una confirmación válida. El resultado es desconocido. Vuelve a leer el estado.',
}
