/*
 * Spanish text for the results of scenes and groups in the current garden, including a refresh
 * that brings nothing new.
 */
import type { Catalog } from '../message-key'

/**
 * Both refreshUnchanged forms hold the same sentence because the number follows a label: 1 gives
 * "operaciones: 1" and 5 gives "operaciones: 5". Edit them together.
 */
export const executionUpdates: Catalog['executionUpdates'] = {
  title: 'Estado de ejecución',
  open: 'Ver el estado de ejecución',
  scope: 'Resultados de escenas y grupos de este jardín',
  refreshUnchanged_one: 'No hay resultados nuevos (operaciones: {{count}}). Se mantiene el estado anterior.',
  refreshUnchanged: 'No hay resultados nuevos (operaciones: {{count}}). Se mantiene el estado anterior.',
  confirmed: 'Ejecución confirmada',
}
