export * from './device-sessions'
export * from './devices-provider'
export * from './strip-groups'
export * from './strips'
