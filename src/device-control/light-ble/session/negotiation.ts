// How a session begins and ends.

import { BleFoundationError } from '../../../ble'
import {
  createHelloCommand,
  decodeOrvoBleProtocolInfo,
  ORVO_BLE_FEATURE_FRAGMENTATION,
  ORVO_BLE_FEATURE_QEL_BODY,
  ORVO_BLE_UUIDS,
  OrvoBleProtocolError,
  OrvoBleProtocolVersionError,
  OrvoBleStatus,
  qelDstOffsetRequired,
  qelSetTimeZone,
  qelSetUtcTime,
  qelSetZeroDstOffset,
  readUint32LE,
} from '../../../light-protocol'
import { yardUtcOffsetSeconds } from '../yard-utc-offset'
import type { LightStripSession } from './light-strip-session'
import { invokeQel } from './qel-requests'

/**
 * Both are needed, as every request in `qel-requests.ts` travels as a QEL body; one missing bit
 * ends the greeting.
 */
const requiredFeatures = [ORVO_BLE_FEATURE_QEL_BODY, ORVO_BLE_FEATURE_FRAGMENTATION]

/** Agrees with the strip on the protocol and sets its clock. */
export async function negotiate(session: LightStripSession): Promise<void> {
  // Raises the epoch, so it must come before the epoch is read below; the other way round,
  // `assertCurrent` would fail each time.
  session.forgetStrip()
  const { epoch } = session
  await session.queue.start()
  try {
    const featureBits = await greet(session)
    if (!requiredFeatures.every((feature) => featureBits & feature)) {
      throw new Error('orvoble_v5_qel_fragmentation_required')
    }
    await synchronizeTime(session)
    // A close or a second greeting during the exchange has raised the epoch, and bits from the old
    // one must not be stored.
    session.assertCurrent(epoch)
    // Stored last, so that bits other than null mean a finished greeting with the clock set.
    session.negotiatedFeatureBits = featureBits
  } catch (error) {
    throw versionMismatch(error) ?? error
  }
}

/** Gives the strip's feature bits. */
async function greet({ transport, queue }: LightStripSession): Promise<number> {
  const { service: serviceUuid, protocolInfo: characteristicUuid } = ORVO_BLE_UUIDS
  const info = await transport.read(
    { serviceUuid, characteristicUuid },
    { transactionLabel: 'orvoble-protocol-info' },
  )
  // Called for its check alone; the decoded value isn't used.
  decodeOrvoBleProtocolInfo(info)
  const answer = await queue.execute((sequence) => createHelloCommand(sequence))
  const { peerMaxRxFrame, rawData } = answer.decodeHelloNegotiation()
  // Set before the clock requests that follow, so the queue knows the strip's frame limit by then.
  queue.setPeerMaxRxFrame(peerMaxRxFrame)
  // The bits are four bytes from offset 4, lowest byte first.
  return readUint32LE(rawData, 4)
}

/**
 * The native code is either text such as '4.2' or the number of the status. Null means that the
 * error is of another kind and should be passed on unchanged.
 */
function versionMismatch(error: unknown): BleFoundationError | null {
  const code = 'ble_protocol_version_mismatch'
  if (error instanceof OrvoBleProtocolVersionError) {
    return new BleFoundationError(code, false, `${error.actualMajor}.${error.actualMinor}`)
  }
  if (error instanceof OrvoBleProtocolError && error.status === OrvoBleStatus.unsupportedVersion) {
    return new BleFoundationError(code, false, error.status)
  }
  return null
}

/** The strip's schedules run by the yard's clocks. Their present offset from UTC holds until the next connection. */
export async function synchronizeTime(
  session: LightStripSession,
  timeZone = session.yardTimeZone(),
  instant = session.utcNow(),
): Promise<void> {
  // Guards a zone that the caller obtained earlier: if the yard has changed since, nothing is
  // sent.
  if (session.yardTimeZone() !== timeZone) throw new Error('light_timezone_invalid')
  const utcOffsetSeconds = yardUtcOffsetSeconds(timeZone, instant)
  await invokeQel(session, qelSetUtcTime(instant))
  const answer = await invokeQel(session, qelSetTimeZone(utcOffsetSeconds))
  // The zone offset already includes summer time, so the separate offset must be zero or that hour
  // would count twice.
  if (qelDstOffsetRequired(answer)) await invokeQel(session, qelSetZeroDstOffset())
}

/** Requests that still wait fail with the reason. */
export async function close(session: LightStripSession, reason = 'orvoble_session_closed'): Promise<void> {
  session.isClosed = true
  // Comes before the queue stops: the raised epoch makes exchanges still running fail in
  // `assertCurrent`, and with the listeners cleared, late news reaches nobody.
  session.forgetStrip()
  session.listeners.clear()
  session.musicDispatcher.stop()
  await session.queue.stop(reason)
}
