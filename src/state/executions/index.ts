export * from './contract'
export {
  type ExecutionIssue,
  type ExecutionIssueAction,
  type ExecutionIssueStatus,
  type ExecutionUpdatesSource,
  mergeExecutionIssues,
} from './execution-issue'
export * from './executions-providers'
export { createGroupExecutionsStore, type GroupExecutionsStore } from './group-executions-store'
export * from './group-run-result'
export { createSceneExecutionsStore, type SceneExecutionsStore } from './scene-executions-store'
export * from './scene-issues'
