export * from './controller-view'
export * from './receipts'
export * from './use-tidro-controller'
