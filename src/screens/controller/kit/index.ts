export { SearchBox } from '../../../ui'
export { MissingPreviewState } from './missing-controller'
export { ResourceRow } from './resource-row'
export * from './spacing'
