/**
 * Defines the states of a session and which may follow which. The check is made by
 * `assertBleSessionTransition`, which throws before its caller has changed anything; callers that
 * set a state without it are not held to the table.
 */
export type BleSessionState =
  | 'idle'
  | 'scanning'
  | 'connecting'
  | 'discovering'
  | 'authenticating'
  | 'negotiating'
  | 'initializing'
  | 'ready'
  | 'reconnecting'
  | 'disconnected'
  | 'error'

/**
 * Moves to the same state are not listed, as `canTransitionBleSession` accepts them first. A ready
 * session can't go straight to `connecting`: it has to pass through `reconnecting`, `disconnected`
 * or `error`.
 */
const allowedTargets: Record<BleSessionState, readonly BleSessionState[]> = {
  idle: ['scanning', 'connecting', 'reconnecting', 'disconnected', 'error'],
  scanning: ['idle', 'connecting', 'disconnected', 'error'],
  connecting: ['discovering', 'disconnected', 'error'],
  discovering: ['authenticating', 'negotiating', 'initializing', 'ready', 'disconnected', 'error'],
  authenticating: ['negotiating', 'initializing', 'ready', 'disconnected', 'error'],
  negotiating: ['initializing', 'ready', 'disconnected', 'error'],
  initializing: ['ready', 'disconnected', 'error'],
  ready: ['reconnecting', 'disconnected', 'error'],
  reconnecting: ['connecting', 'discovering', 'disconnected', 'error'],
  disconnected: ['connecting', 'reconnecting', 'idle', 'error'],
  error: ['connecting', 'reconnecting', 'disconnected', 'idle'],
}

export const canTransitionBleSession = (from: BleSessionState, to: BleSessionState) =>
  from === to || allowedTargets[from].includes(to)

export function assertBleSessionTransition(from: BleSessionState, to: BleSessionState) {
  if (!canTransitionBleSession(from, to)) throw new Error(`ble_invalid_session_transition:${from}:${to}`)
}
