// A page that draws nothing: it only gives the browser tests the app's own storage.

import { getLocalDatabase } from '../../src/storage/local-database'
import { LocalDeviceRepository } from '../../src/storage/local-device-repository'

const storage = { getLocalDatabase, devices: new LocalDeviceRepository() }

export type PageStorage = typeof storage

Object.assign(globalThis, { storage })
