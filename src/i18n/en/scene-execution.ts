/**
 * English status wording for scene execution, counted by device or by scene. The nested `status`
 * keeps an unclear outcome apart from a failed one: `ambiguous` still awaits confirmation, while
 * `failed` says the execution is incomplete. `allRelated` carries the full number of actions, so 7
 * gives “Show all actions (7)”.
 */
export const sceneExecution = {
  title: 'Scene execution',
  open: 'View scene execution status',
  attention: 'Devices to check: {{count}}',
  pending: 'Waiting for devices: {{count}}',
  sceneAttention: 'Scenes to check: {{count}}',
  scope: 'Execution results for this garden',
  refreshing: 'Refreshing…',
  unavailable: 'No result available',
  allRelated: 'Show all actions ({{count}})',
  collapse: 'Show less',
  refreshUnchanged: 'Updated results are unavailable for {{count}} scenes. Existing status is retained.',
  confirmed: 'Scene execution confirmed',
  status: {
    pending: 'Awaiting execution',
    ambiguous: 'Awaiting confirmation',
    failed: 'Execution incomplete',
  },
}
