// Multi-channel controllers through the cloud: the view of them, the commands to them and what becomes of these.

export * from './cloud-multi-channel-port'
export * from './control-gate'
export * from './controller-cloud-control-adapter'
export * from './controller-observation'
export * from './light-browsing'
export {
  type ControllerLampState,
  type ControllerLightingMemory,
  type ControllerLightValues,
  type ControllerPreviewSelection,
  controllerLastExecutedAction,
  controllerLightValues,
  controllerPreviewSelection,
  controllerStaticPreview,
  restoreControllerLighting,
} from './lighting-memory'
export * from './lighting-session'
export type * from './multi-channel-controller'
export {
  type ControllerMasterProgress,
  type ControllerOperationPhase,
  controllerMasterProgress,
  controllerObservationKeys,
  controllerOperationNeedsObservation,
  controllerOperationObservationKey,
  controllerOperationPhase,
} from './operation-progress'
export * from './power'
export * from './presenters'
export * from './request-sessions'
export * from './schedule-listing'
export * from './schedule-mapping'
export * from './target-key'
export * from './view-reducer'
