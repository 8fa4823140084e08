export * from './device-sessions'
export * from './devices-provider'
