/**
 * English status wording for group execution alone. The counts after a colon read correctly for
 * any number, while the refresh sentence needs a separate `_one` form. A failed refresh says the
 * existing status is retained, so it must not be read as a failed execution.
 */
export const groupExecution = {
  title: 'Group execution',
  open: 'View group execution status',
  scope: 'Group execution results for this garden',
  groupAttention: 'Groups to check: {{count}}',
  groupPending: 'Waiting for groups: {{count}}',
  refreshUnchanged_one: 'Updated results are unavailable for {{count}} group. Existing status is retained.',
  refreshUnchanged: 'Updated results are unavailable for {{count}} groups. Existing status is retained.',
  confirmed: 'Group execution confirmed',
  succeeded: 'Group executed',
  incomplete: 'Some actions are incomplete. View execution status for details.',
}
