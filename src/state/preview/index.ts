// Devices that exist only to be tried.

export * from './device-changes'
export * from './mock-light-strip'
export * from './mock-light-strip-provider'
export * from './multi-channel-light-provider'
export * from './preview-device'
export * from './preview-id'
export * from './preview-looks'
export * from './schedule-actions'
export * from './schedule-text'
