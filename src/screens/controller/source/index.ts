export { canEndWait } from './cloud-source'
export { applyControllerPreviewSelection, controllerPreviewForPatch } from './lamp-lighting'
export { useMultiChannelLightRouteSource } from './use-route-source'
