// The contract about multi-channel controllers: what the app may ask the cloud, and how its answers are read.

export * from './actions'
export * from './candidates'
export {
  type ControllerCommandRequest,
  type ControllerControlRequest,
  type ControllerMasterRequest,
  parseControllerCommandRequest,
  parseControllerControlRequest,
  parseControllerMasterRequest,
} from './command-request'
export {
  asUuid as controllerBusinessId,
  ControllerContractError,
  type ControllerRequestIdentity,
  canonicalControllerSerialNumber,
} from './fields'
export {
  type ControllerGroupRequest,
  type ControllerLampGroup,
  parseControllerGroupRequest,
} from './group-request'
export * from './group-snapshot'
export * from './import-request'
export * from './inventory'
export * from './lighting-request'
export * from './operations'
export {
  CONTROLLER_PREVIEW_MAX_COLORS,
  type ControllerColor,
  type ControllerColorShowPayload,
  type ControllerPreviewSettings,
  controllerPreviewParameters,
  parseControllerPreview,
} from './preview'
export * from './products'
export * from './query-request'
export type {
  ControllerAttribute,
  ControllerEnergyReading,
  ControllerLightReport,
  ControllerOutputReport,
  ControllerReportedState,
  ControllerRootReport,
} from './reported-state'
export * from './schedules'
export {
  type ControllerCommandTarget,
  type ControllerLightingTarget,
  type ControllerTarget,
  parseControllerLightingTarget,
} from './targets'
