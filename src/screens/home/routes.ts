import { DevicesHome } from './devices-home'

// Most days begin here: it comes with the app.
export const devicesTab = DevicesHome
