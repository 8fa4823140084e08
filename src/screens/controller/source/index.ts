/*
 * Offers the controller screens their source hook and a few helpers from one place.
 */
import { SHOW_CONTROLLER_STRIP_PREVIEW } from '../../../platform/build-flags'
import { useSourceOrPreview } from './preview-source'
import { useRouteSource } from './use-route-source'

export { canEndWait } from './cloud-source'
export { applyControllerPreviewSelection, controllerPreviewForPatch } from './lamp-lighting'

/**
 * Chosen once at loading, so renders never swap hooks.
 */
export const useMultiChannelLightRouteSource = SHOW_CONTROLLER_STRIP_PREVIEW
  ? useSourceOrPreview
  : useRouteSource
