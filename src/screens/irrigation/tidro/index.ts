export * from './receipts'
export * from './tidro-view'
export * from './use-tidro-controller'
