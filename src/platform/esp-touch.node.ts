export * from './esp-touch.web'
