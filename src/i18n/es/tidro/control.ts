import type { Catalog } from '../../message-key'

export const control: Catalog['tidro']['control'] = {
  manualTitle: '⟦⟧',
  selectAll: '⟦⟧',
  noZonesTitle: '⟦⟧',
  noZonesBody: '⟦⟧',
  openSelected: '⟦⟧',
  closeSelected: '⟦⟧',
  selectSite: '⟦⟧',
  commandBusy: '⟦⟧',
  masterFollow: '⟦⟧',
  irrigating: '⟦⟧',
  zoneClosed: '⟦⟧',
  open: '⟦⟧',
  close: '⟦⟧',
  remainingTotal: '⟦⟧',
  manualDuration: '⟦⟧',
  manualDurationA11y: '⟦⟧',
  openName: '⟦⟧',
  closeName: '⟦⟧',
  openZone: '⟦⟧',
  closeZone: '⟦⟧',
}
