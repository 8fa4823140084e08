// Multi-channel controllers through the cloud: the view of them, the commands to them and what becomes of these.

export * from './cloud-multi-channel-port'
export * from './control-gate'
export * from './controller-cloud-control-adapter'
export * from './controller-observation'
export * from './lighting/light-browsing'
export {
  type ControllerLightingMemory,
  type ControllerPreviewSelection,
  controllerLampPower,
  controllerLastExecutedAction,
  controllerLightValues,
  controllerOutputPower,
  controllerPreviewSelection,
  controllerStaticPreview,
  newestLamps,
  newestOutputs,
  restoreControllerLighting,
} from './lighting/lighting-memory'
export * from './lighting/lighting-session'
export type * from './multi-channel-controller'
export {
  controllerMasterProgress,
  controllerObservationKeys,
  controllerOperationNeedsObservation,
  controllerOperationObservationKey,
  controllerOperationPhase,
} from './operation-progress'
export * from './power'
export * from './presenters'
export * from './request-sessions'
export * from './schedules/schedule-listing'
export * from './schedules/schedule-mapping'
export * from './target-key'
export * from './view-reducer'
