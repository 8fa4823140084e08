/*
 * Spanish texts that sum up how scenes ran on the devices of a garden, with counts of what is
 * pending or needs a look.
 */
import type { Catalog } from '../message-key'

/**
 * Counts stand after a colon, so "Escenas por revisar: 1" needs no singular. The names under
 * `status` are part of the path, as in "sceneExecution.status.failed".
 */
export const sceneExecution: Catalog['sceneExecution'] = {
  title: 'Ejecución de escenas',
  open: 'Ver el estado de ejecución de las escenas',
  attention: 'Dispositivos por revisar: {{count}}',
  pending: 'Dispositivos pendientes: {{count}}',
  sceneAttention: 'Escenas por revisar: {{count}}',
  scope: 'Resultados de las escenas de este jardín',
  refreshing: 'Actualizando estado…',
  unavailable: 'Sin resultado',
  allRelated: 'Ver todas las acciones ({{count}})',
  collapse: 'Mostrar menos',
  refreshUnchanged_one: 'No hay resultados nuevos (escenas: {{count}}). Se mantiene el estado anterior.',
  refreshUnchanged: 'No hay resultados nuevos (escenas: {{count}}). Se mantiene el estado anterior.',
  confirmed: 'Ejecución de escenas confirmada',
  status: {
    pending: 'Pendiente de ejecutar',
    ambiguous: 'Pendiente de confirmar',
    failed: 'Ejecución incompleta',
  },
}
