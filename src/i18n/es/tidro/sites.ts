import type { Catalog } from '../../message-key'

export const sites: Catalog['tidro']['sites'] = {
  configTitle: '⟦⟧',
  showDisabled: '⟦⟧',
  enableZone: '⟦⟧',
  disableZone: '⟦⟧',
  viewDetail: '⟦⟧',
  viewDetailA11y: '⟦⟧',
  actionsA11y: '⟦⟧',
  disabled: '⟦⟧',
  noNextRun: '⟦⟧',
  nextRun: '⟦⟧',
  manual: '⟦⟧',
  later: '⟦⟧',
  hiddenTitle: '⟦⟧',
  hiddenBody: '⟦⟧',
  offlineTitle: '⟦⟧',
  offlineBody: '⟦⟧',
}
