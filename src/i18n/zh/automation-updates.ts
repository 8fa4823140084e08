import type { Catalog } from '../message-key'

export const automationUpdates: Catalog['automationUpdates'] = {
  title: '⟦⟧',
  needsAttention: '⟦⟧',
  updating: '⟦⟧',
  view: '⟦⟧',
  scope: '⟦⟧',
  refresh: '⟦⟧',
  processing: '⟦⟧',
  openDevice: '⟦⟧',
  openDeviceNamed: '⟦⟧',
  actionNamed: '⟦⟧',
  related: '⟦⟧',
  allRelated: '⟦⟧',
  collapse: '⟦⟧',
  submitting: '⟦⟧',
  retryFailed: '⟦⟧',
  batchResult: '⟦⟧',
  cardStatus: '⟦⟧',
  cardStatusNamed: '⟦⟧',
}
