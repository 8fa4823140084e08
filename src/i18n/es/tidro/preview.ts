/*
 * Spanish texts for checking a program's next 30 days of watering before it is sent to the device.
 * They cover the calendar with its conflicts, what the program would replace on the device, the
 * reasons that block a sync, and how the device answered. The answers are kept apart because the
 * next step differs: after `ambiguous` the user reads the device first, after `unheard` the user
 * syncs again.
 */
import type { Catalog } from '../../message-key'

/**
 * The 30 days are written out in `generating`, `noRunsBody` and `blockedNoRuns`, so another period
 * means changing all three. The two conflict texts name different causes: `conflictBody` an
 * overlap with the earlier watering of the same zone, `conflictInRotation` a start while the zones
 * of the previous start are still running. `replaces`, `runsAlready` and `untoldTitle` likewise
 * tell apart a device with another program, one that already runs this program, and one that
 * doesn't report its program.
 */
export const preview: Catalog['tidro']['preview'] = {
  programConfirmed: 'El dispositivo confirmó el programa {{tag}}',
  ambiguous:
    'El resultado del dispositivo no está claro. Para no escribir dos veces, el estado local no cambió. Lee primero el dispositivo.',
  unheard:
    'El dispositivo no respondió. Puede que ya tenga el programa. Sincroniza otra vez para asegurarte.',
  writeUnconfirmed: 'El dispositivo no confirmó la escritura ({{status}})',
  titleWithTag: 'Programa {{tag}} · vista previa',
  title: 'Vista previa',
  subtitle: 'Revisa el calendario de riego antes de sincronizar. Si hay conflictos, no se puede enviar.',
  pendingHint: 'Los cambios se aplican al sincronizar con el dispositivo',
  generating: 'Preparando los próximos 30 días',
  conflictTitle: 'Hay riegos en conflicto',
  conflictBody:
    'Los elementos en rojo se solapan con el riego anterior de la misma zona. Vuelve y cambia las horas de inicio o las duraciones.',
  conflictInRotation:
    'Los elementos en rojo empezarían mientras aún riegan las zonas del inicio anterior. Vuelve y cambia las horas de inicio o las duraciones.',
  noRunsTitle: 'Sin riegos previstos',
  noRunsBody: 'Con los días y horas actuales no habrá riegos en los próximos 30 días.',
  draftIncompleteTitle: 'El borrador está incompleto',
  draftIncompleteBody: 'Define primero al menos una hora de inicio y una zona.',
  offlineTitle: 'Dispositivo sin conexión',
  offlineBody: 'Conecta el dispositivo y espera a que se sincronice antes de enviar el programa.',
  readOnlyBody: 'Los invitados pueden ver los conflictos, pero no sincronizar con el dispositivo.',
  replaces: 'Sustituye el programa {{tag}} del dispositivo',
  runsAlready: 'El programa {{tag}} ya funciona en el dispositivo',
  untoldTitle: 'Este dispositivo no indica su programa',
  untoldBody: 'Al sincronizar también se sustituye lo que otro teléfono haya escrito.',
  switchToAnother: 'Para sincronizar otro programa, vuelve y actívalo primero.',
  countsAnew:
    'Si lo sincronizas otra vez, los días se cuentan de nuevo desde hoy, como se ve aquí. Los actuales están en la pestaña Zonas.',
  changedMeanwhile:
    'El programa del dispositivo ha cambiado mientras tanto. Revisa qué se sustituye y vuelve a sincronizar.',
  cannotSync: 'No se puede sincronizar',
  syncing: 'Sincronizando',
  confirmSync: 'Sincronizar con el dispositivo',
  total: 'Total',
  startAdjust: 'Ajustar inicio',
  blockedProgramMissing: 'Falta el programa local.',
  blockedValidation: 'El borrador está incompleto.',
  blockedNoRuns: 'No hay riegos que sincronizar en los próximos 30 días.',
  blockedConflict: 'Hay riegos en conflicto.',
  blockedNotReady: 'El dispositivo no está conectado y sincronizado.',
  blockedReadOnly: 'Los invitados solo pueden ver.',
  blockedUnknown: 'No se pudo sincronizar el programa',
}
