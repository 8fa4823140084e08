export * from './light-ota.web'
