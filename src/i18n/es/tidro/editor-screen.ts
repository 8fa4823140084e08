import type { Catalog } from '../../message-key'

export const editorScreen: Catalog['tidro']['editorScreen'] = {
  readFailed: '⟦⟧',
  saveFailedNotify: '⟦⟧',
  title: '⟦⟧',
  subtitleEdit: '⟦⟧',
  subtitleReadOnly: '⟦⟧',
  loading: '⟦⟧',
  missing: '⟦⟧',
  draftIncompleteTitle: '⟦⟧',
  draftIncompleteBody: '⟦⟧',
  saveFailedTitle: '⟦⟧',
  saving: '⟦⟧',
  autoSaved: '⟦⟧',
}
