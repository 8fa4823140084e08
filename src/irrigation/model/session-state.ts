/** Where the connection to an irrigation controller stands. */
export type TidroSessionState =
  | 'idle'
  | 'connecting'
  | 'reconnecting'
  | 'discovering'
  | 'subscribing'
  | 'authenticating'
  | 'identifying'
  | 'initializing'
  | 'ready'
  | 'disconnecting'
  | 'disconnected'
  | 'error'
