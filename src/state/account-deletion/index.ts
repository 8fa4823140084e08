export * from './account-deletion-provider'
