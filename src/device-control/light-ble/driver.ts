// Light strips as the Bluetooth central knows them, and one session for each connected strip.

import {
  type BleAdvertisement,
  type BleConnection,
  type BleConnectionContext,
  type BleConnectionRequest,
  type BleDriver,
  type BleDriverClaim,
  BleFoundationError,
  normalizeBleId,
  type SharedBleCentral,
  sameBleUuid,
  standardManufacturerMacAddress,
} from '../../ble'
import { ORVO_BLE_UUIDS } from '../../light-protocol'
import { callListeners } from '../../platform/listeners'
import {
  createLightStripSession,
  type LightStripSessionController,
} from './session/light-strip-session-controller'

export const LIGHT_STRIP_DRIVER_ID = 'orvo-ble-light-strip-v2'

type LightStripConnection = { connection: BleConnection; session: LightStripSessionController }

/** Null stands for the end of the peripheral's session. */
type LightStripSessionListener = (peripheralId: string, session: LightStripSessionController | null) => void

type TimeZoneResolver = () => string

const { service, protocolInfo, rx, tx, deviceInformationService, firmwareRevision } = ORVO_BLE_UUIDS

export class LightBleDriverRuntime {
  readonly #central: Pick<SharedBleCentral, 'registerDriver' | 'connect' | 'disconnect'>
  readonly #sessions = new Map<string, LightStripSessionController>()
  readonly #listeners = new Set<LightStripSessionListener>()
  /** Of the strips being connected: each attempt keeps the resolver with which it began. */
  readonly #attempts = new Map<string, { timeZoneResolver: TimeZoneResolver; users: number }>()
  readonly #recoveries = new Map<string, Promise<LightStripConnection>>()
  #timeZoneResolver: TimeZoneResolver | null = null

  constructor(central: Pick<SharedBleCentral, 'registerDriver' | 'connect' | 'disconnect'>) {
    this.#central = central
  }

  /** It names the active yard's IANA time zone, to which strips set their clocks; null while there is no yard. */
  setTimeZoneResolver(resolver: TimeZoneResolver | null): void {
    this.#timeZoneResolver = resolver
  }

  /** Gives the function that unregisters the driver. */
  register(): () => void {
    return this.#central.registerDriver(this.#definition)
  }

  subscribe(listener: LightStripSessionListener): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  get(peripheralId: string): LightStripSessionController | null {
    return this.#sessions.get(normalizeBleId(peripheralId)) ?? null
  }

  /** The session it gives is initialised and on the current connection. */
  async connect(
    peripheralId: string,
    advertisement?: BleAdvertisement | null,
    connectTimeoutMs?: number,
    waitsFrom?: BleConnectionRequest['waitsFrom'],
  ): Promise<LightStripConnection> {
    const key = normalizeBleId(peripheralId)
    const attempt = this.#attempts.get(key) ?? { timeZoneResolver: this.#requireTimeZoneResolver(), users: 0 }
    attempt.users += 1
    this.#attempts.set(key, attempt)
    try {
      return await this.#connect({
        peripheralId,
        driverId: LIGHT_STRIP_DRIVER_ID,
        advertisement: advertisement ?? undefined,
        connectTimeoutMs,
        waitsFrom,
      })
    } finally {
      attempt.users -= 1
      if (attempt.users === 0) this.#attempts.delete(key)
    }
  }

  async #connect(request: BleConnectionRequest): Promise<LightStripConnection> {
    const connection = await this.#central.connect(request)
    const session = this.#readySession(request.peripheralId)
    return session ? { connection, session } : this.#recoverSession(request)
  }

  #readySession(peripheralId: string): LightStripSessionController | null {
    const session = this.get(peripheralId)
    return session?.snapshot && session.transport.isCurrent() ? session : null
  }

  /** The central holds a connection for which there is no session. All who notice it share one reconnect. */
  #recoverSession(request: BleConnectionRequest): Promise<LightStripConnection> {
    const key = normalizeBleId(request.peripheralId)
    const recovery =
      this.#recoveries.get(key) ?? this.#reconnect(request).finally(() => this.#recoveries.delete(key))
    this.#recoveries.set(key, recovery)
    return recovery
  }

  async #reconnect(request: BleConnectionRequest): Promise<LightStripConnection> {
    const reason = 'orvoble_driver_session_missing'
    await this.#central.disconnect(request.peripheralId, reason).catch(() => {})
    const connection = await this.#central.connect(request)
    const session = this.#readySession(request.peripheralId)
    if (!session) throw new Error(reason)
    return { connection, session }
  }

  #requireTimeZoneResolver(): TimeZoneResolver {
    if (!this.#timeZoneResolver) throw new Error('light_timezone_invalid')
    return this.#timeZoneResolver
  }

  readonly #definition: BleDriver = {
    id: LIGHT_STRIP_DRIVER_ID,
    kind: 'light-strip',
    cloudBindingRequirement: 'required',
    priority: 100,
    gatt: {
      requiredServices: [service, deviceInformationService],
      requiredCharacteristics: [
        ...[protocolInfo, rx, tx].map((uuid) => ({ serviceUuid: service, characteristicUuid: uuid })),
        { serviceUuid: deviceInformationService, characteristicUuid: firmwareRevision },
      ],
    },
    match: claimLightStrip,
    lifecycle: {
      negotiate: (context) => this.#negotiate(context),
      initialize: (context) => this.#initialize(context),
      onDisconnected: (context, error) => this.#endSession(context, error),
    },
  }

  async #negotiate({ peripheral: { peripheralId }, transport }: BleConnectionContext): Promise<void> {
    const key = normalizeBleId(peripheralId)
    const timeZoneResolver = this.#attempts.get(key)?.timeZoneResolver ?? this.#requireTimeZoneResolver()
    const previous = this.#sessions.get(key)
    const session = createLightStripSession(transport, timeZoneResolver)
    // Before any waiting, so that a late step of an old connection can't replace the session of a newer one.
    this.#sessions.set(key, session)
    await previous?.close()
    await session.negotiate()
  }

  async #initialize(context: BleConnectionContext): Promise<void> {
    const { peripheralId } = context.peripheral
    const session = this.#sessionOf(context)
    if (!session) throw new Error('orvoble_driver_session_stale')
    await session.initialize()
    if (this.#sessionOf(context) === session) this.#tell(peripheralId, session)
  }

  async #endSession(context: BleConnectionContext, error: Error): Promise<void> {
    const { peripheralId } = context.peripheral
    const session = this.#sessionOf(context)
    if (!session) return
    this.#sessions.delete(normalizeBleId(peripheralId))
    await session.close(endReason(error))
    this.#tell(peripheralId, null)
  }

  /** Null when a newer connection has taken over. */
  #sessionOf({ peripheral, generation }: BleConnectionContext): LightStripSessionController | null {
    const session = this.get(peripheral.peripheralId)
    return session?.transport.generation === generation ? session : null
  }

  #tell(peripheralId: string, session: LightStripSessionController | null): void {
    callListeners(this.#listeners, peripheralId, session)
  }
}

/**
 * How commands fail that still wait for an answer. A phone may tell of a lost link before or after the
 * notifications break off; the failure is the same, so that whoever repeats commands recognises it.
 */
const endReason = (error: Error): string =>
  error instanceof BleFoundationError ? `orvoble_notification_error:${error.code}` : 'orvoble_session_closed'

function claimLightStrip({ serviceUuids, manufacturerData, name }: BleAdvertisement): BleDriverClaim | null {
  if (!serviceUuids.some((uuid) => sameBleUuid(uuid, service))) return null
  return {
    confidence: 100,
    hardwareMac: standardManufacturerMacAddress(manufacturerData),
    modelHint: name || null,
  }
}
