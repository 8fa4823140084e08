export { GroupExecutionUpdates, HomeExecutionUpdates } from './execution-updates'
export { cloudRunFeedback } from './run-feedback'
export { sceneIconOption } from './scene-icons'
export { type Switching, useGroupSwitches } from './use-group-switches'
