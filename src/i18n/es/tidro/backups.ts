import type { Catalog } from '../../message-key'

export const backups: Catalog['tidro']['backups'] = {
  readFailed: '⟦⟧',
  guestCannotImport: '⟦⟧',
  importTitle: '⟦⟧',
  importBody: '⟦⟧',
  confirmImport: '⟦⟧',
  imported: '⟦⟧',
  importFailed: '⟦⟧',
  title: '⟦⟧',
  subtitle: '⟦⟧',
  loading: '⟦⟧',
  emptyTitle: '⟦⟧',
  emptyBody: '⟦⟧',
  readOnlyBody: '⟦⟧',
  currentSlot: '⟦⟧',
  slotUnspecified: '⟦⟧',
  programCount: '⟦⟧',
  importing: '⟦⟧',
  import: '⟦⟧',
}
