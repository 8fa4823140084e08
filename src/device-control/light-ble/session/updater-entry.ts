/*
 * Sends the strip the request to enter its updater, then polls the transport until the connection
 * is gone. Connection and feature are checked before anything is queued, and failures of the
 * request become `ota_` codes. Success means that the strip has left, not merely that it agreed.
 */
import {
  createEnterBleOtaCommand,
  hasLightFeature,
  ORVO_BLE_FEATURE_BLE_OTA,
  OrvoBleProtocolError,
  type OrvoBleResponse,
  OrvoBleStatus,
} from '../../../light-protocol'
import type { LightStripSession } from './light-strip-session'

const checkIntervalMs = 100
const checkCount = 100

/** Lets the strip restart into its updater, and completes once it has left the connection. */
export async function enterBleOta(session: LightStripSession): Promise<void> {
  const { snapshot, transport, delay } = session
  if (!snapshot || !transport.isCurrent()) throw new Error('ota_connection_required')
  if (!hasLightFeature(snapshot.capabilities, ORVO_BLE_FEATURE_BLE_OTA)) throw new Error('ota_not_supported')

  const answer = await requestUpdater(session)
  if (answer.data.length > 0) throw new Error('ota_enter_ack_invalid')

  // The first check comes at once; 100 waits of 100 ms give the strip about 10 seconds.
  for (let check = 0; check < checkCount; check += 1) {
    if (await hasLeft(session)) return
    await delay(checkIntervalMs)
  }
  throw new Error('ota_disconnect_timeout')
}

async function requestUpdater({ queue }: LightStripSession): Promise<OrvoBleResponse> {
  try {
    return await queue.execute((sequence) => createEnterBleOtaCommand(sequence))
  } catch (error) {
    const isUnsupported = error instanceof OrvoBleProtocolError && error.status === OrvoBleStatus.unsupported
    throw new Error(isUnsupported ? 'ota_not_supported' : 'ota_enter_failed', { cause: error })
  }
}

async function hasLeft({ transport }: LightStripSession): Promise<boolean> {
  if (!transport.isCurrent()) return true
  try {
    return !(await transport.isConnected())
  } catch (error) {
    // The connection may end while the question is under way; that failure means the strip has
    // left.
    if (!transport.isCurrent()) return true
    throw error
  }
}
