export * from './contract'
export {
  type ExecutionIssue,
  type ExecutionIssueAction,
  type ExecutionUpdatesSource,
  mergeExecutionIssues,
} from './execution-issue'
export * from './executions-providers'
export * from './group-run-result'
export * from './scene-issues'
