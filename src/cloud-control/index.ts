// Devices that are commanded through the cloud.

export * from './controller'
export * from './light'
