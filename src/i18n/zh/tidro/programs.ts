import type { Catalog } from '../../message-key'

export const programs: Catalog['tidro']['programs'] = {
  title: '⟦⟧',
  noStartTimes: '⟦⟧',
  onDevice: '⟦⟧',
  pending: '⟦⟧',
  local: '⟦⟧',
  conflictTitle: '⟦⟧',
  conflictBody: '⟦⟧',
  readOnlyBody: '⟦⟧',
  syncing: '⟦⟧',
  previewSync: '⟦⟧',
  saveBackup: '⟦⟧',
  everyDay: '⟦⟧',
  weekly: '⟦⟧',
  noneSelected: '⟦⟧',
  everyNDays: '⟦⟧',
  evenCalendarDays: '⟦⟧',
  oddCalendarDays: '⟦⟧',
  noZones: '⟦⟧',
}
