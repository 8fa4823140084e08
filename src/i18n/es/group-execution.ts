/*
 * Spanish text for the results of group control in the current garden: counts of groups to check
 * or still pending, refreshes without news, and the final outcome.
 */
import type { Catalog } from '../message-key'

/**
 * Counts again follow a label, so 1 and 4 both read well after "Grupos pendientes:" and the two
 * refreshUnchanged forms can stay identical. incomplete sends the user to the execution status for
 * details.
 */
export const groupExecution: Catalog['groupExecution'] = {
  title: 'Control de grupos',
  open: 'Ver el estado del control de grupos',
  scope: 'Resultados del control de grupos en este jardín',
  groupAttention: 'Grupos por revisar: {{count}}',
  groupPending: 'Grupos pendientes: {{count}}',
  refreshUnchanged_one: 'No hay resultados nuevos (grupos: {{count}}). Se mantiene el estado anterior.',
  refreshUnchanged: 'No hay resultados nuevos (grupos: {{count}}). Se mantiene el estado anterior.',
  confirmed: 'Control de grupos confirmado',
  succeeded: 'Todo el grupo respondió',
  incomplete: 'Algunas acciones no se completaron. Consulta el estado de ejecución.',
}
