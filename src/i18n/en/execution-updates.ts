/**
 * English status wording for scene and group execution together. `refreshUnchanged_one` is the
 * singular partner of `refreshUnchanged`, so a count of 1 reads “1 operation” and 3 reads “3
 * operations”.
 */
export const executionUpdates = {
  title: 'Execution status',
  open: 'View execution status',
  scope: 'Scene and group execution results for this garden',
  refreshUnchanged_one:
    'Updated results are unavailable for {{count}} operation. Existing status is retained.',
  refreshUnchanged: 'Updated results are unavailable for {{count}} operations. Existing status is retained.',
  confirmed: 'Execution confirmed',
}
