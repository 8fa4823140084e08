// Everything about commands and scopes that other rooms may use.

export { isCancellation, throwIfAborted } from './cancellation'
export type { RequestedCommand } from './command-lanes'
export { validateCommandSafety } from './command-safety'
export { allowsBlindRetry, traitsOf, type Wished, whatItSets } from './command-traits'
export type * from './commands'
export * from './control-adapter'
export {
  type ControlRouteOptions,
  ControlRouter,
  DEFAULT_FAST_BLE_CONNECT_TIMEOUT_MS,
} from './control-router'
export * from './control-routes'
export * from './device-application-service'
export * from './device-command'
export { failureText } from './failure-text'
export { LatestValueDispatcher } from './latest-value-dispatcher'
export { type LinkedDevice, LinkProtections, type ProtectingCentral } from './link-protections'
export { isOutdatedWish, outdatedWish } from './outdated-wish'
export { StateAggregator } from './state-aggregator'
export * from './workspace-scope'
export * from './yard-roles'
