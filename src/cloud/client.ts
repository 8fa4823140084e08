import { CorvaneError } from './errors/errors'
import { getSupabaseClient } from './requests/supabase'
import { deviceApiTrafficLogger } from './requests/traffic-logger'
import { createSupabaseTransport, type SupabaseTransport } from './transport'

/** Everything that the app asks of the cloud, one family for each subject. */
export type CorvaneClient = Readonly<SupabaseTransport>

type AccountFamily =
  | 'onShutOut'
  | 'auth'
  | 'profile'
  | 'account'
  | 'yards'
  | 'areas'
  | 'members'
  | 'ownership'
  | 'installer'
  | 'installerPortal'
  | 'devices'

/** A transport may lack the families that control lights and controllers. */
export type CloudTransport = Pick<SupabaseTransport, AccountFamily> &
  Partial<Omit<SupabaseTransport, AccountFamily>>

let sharedClient: CorvaneClient | null = null

/** The one client of the process. Ask `isSupabaseConfigured` first: a build without a backend has none. */
export function getCorvaneClient(): CorvaneClient {
  sharedClient ??= createCorvaneClient(
    createSupabaseTransport(getSupabaseClient(), { deviceTrafficLogger: deviceApiTrafficLogger }),
  )
  return sharedClient
}

export function createCorvaneClient<Transport extends CloudTransport>(transport: Transport) {
  return Object.freeze({ light: unavailableLight, ...transport })
}

const failWith = (message: string) => async (): Promise<never> => {
  throw new CorvaneError('runtime_unavailable', message)
}

const stripControlUnavailable = failWith('云端灯带控制不可用')

/** Stands in where a transport can't control lights. */
const unavailableLight = {
  applyPreset: failWith('云端场景控制不可用'),
  stopColorShow: stripControlUnavailable,
  setBrightness: stripControlUnavailable,
  setGlobalColor: stripControlUnavailable,
  setPower: stripControlUnavailable,
  getControlState: stripControlUnavailable,
  paintSegments: stripControlUnavailable,
  getCommandStatus: stripControlUnavailable,
}
