import type { Catalog } from '../message-key'

export const groupExecution: Catalog['groupExecution'] = {
  title: 'Ejecución de grupos',
  open: 'Ver el estado de ejecución de los grupos',
  scope: 'Resultados de ejecución de los grupos de este jardín',
  groupAttention: 'Grupos por revisar: {{count}}',
  groupPending: 'Grupos pendientes: {{count}}',
  refreshUnchanged: 'No hay resultados nuevos (grupos: {{count}}). Se mantiene el estado anterior.',
  confirmed: 'Ejecución de grupos confirmada',
  succeeded: 'Grupo ejecutado',
  incomplete: 'Algunas acciones no se completaron. Consulta el estado de ejecución.',
}
