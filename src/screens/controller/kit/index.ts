export { MissingPreviewState } from './missing-controller'
export { MissingDetail } from './missing-detail'
export { ResourceRow } from './resource-row'
export * from './spacing'
