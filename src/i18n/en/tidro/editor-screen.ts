/**
 * English wording for the screen that edits an irrigation program draft. Saving here means saving
 * on the phone; syncing to the device is a separate step that needs a start time and a zone. The
 * failure texts take the cause through `error`.
 */
export const editorScreen = {
  readFailed: "Couldn't read program draft: {{error}}",
  saveFailedNotify: "Couldn't save draft: {{error}}",
  title: 'Program {{tag}}',
  subtitleEdit: 'Changes save automatically as a local draft',
  subtitleReadOnly: 'Read-only',
  loading: 'Reading program draft',
  missing: 'Program not found',
  draftIncompleteTitle: 'Draft is incomplete',
  draftIncompleteBody: 'Set a start time and a zone, and it can be synced.',
  saveFailedTitle: 'Draft save failed',
  saving: 'Saving draft…',
  autoSaved: 'Changes save automatically on this phone',
}
