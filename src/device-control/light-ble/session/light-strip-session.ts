// What the parts of one session share: the way to the strip and what is known of it.

import { BleFoundationError, type BleSessionTransport } from '../../../ble'
import type { DeviceObservation } from '../../../domain'
import {
  createPushMusicFeaturesCommand,
  type MusicFeatureFrame,
  ORVO_BLE_UUIDS,
  type OrvoBleFrame,
  type QelSchedule,
  type StripProfile,
  type TopologyCommitExpectation,
  type WifiProvisioningState,
} from '../../../light-protocol'
import { trueNow } from '../../../platform/clock'
import { wait } from '../../../platform/wait'
import { LatestValueDispatcher } from '../../core'
import { LightCommandQueue } from '../command-queue'
import { LightScheduleIdAllocator } from '../schedule-id-allocator'
import type { LightStripSessionSnapshot } from './snapshot'

export type ObservationListener = (observation: DeviceObservation) => void

export type LightStripSessionOptions = {
  utcNow?: () => Date
  delay?: (ms: number) => Promise<void>
  scheduleIds?: Pick<LightScheduleIdAllocator, 'allocate'>
}

const { service, rx, tx } = ORVO_BLE_UUIDS

export class LightStripSession {
  readonly transport: BleSessionTransport
  readonly queue: LightCommandQueue
  readonly musicDispatcher: LatestValueDispatcher<MusicFeatureFrame>
  /** Names the yard's time zone; throws when the user has gone to another yard. */
  readonly yardTimeZone: () => string
  readonly utcNow: () => Date
  readonly delay: (ms: number) => Promise<void>
  readonly scheduleIds: Pick<LightScheduleIdAllocator, 'allocate'>
  readonly listeners = new Set<ObservationListener>()

  /** The strip's id in the app. */
  deviceId: string | null = null
  nextQelMessageId = 1

  isClosed = false
  /** Rises whenever the strip is greeted anew or given up: what began before is out of date. */
  epoch = 0
  /** Null until the strip was greeted and its clock set. */
  negotiatedFeatureBits: number | null = null
  /** Null until the session is initialised. */
  snapshot: LightStripSessionSnapshot | null = null
  profileRead: Promise<StripProfile> | null = null
  topologyPreview: (TopologyCommitExpectation & { pendingToken: number; expiresAt: number }) | null = null
  wifiProvisioningState: WifiProvisioningState | null = null
  /** By id, in the order in which they were first seen. */
  schedules = new Map<number, QelSchedule>()
  /** Rises with every complete read and every change of the schedules. */
  scheduleCacheVersion = 0

  constructor(
    transport: BleSessionTransport,
    yardTimeZone: () => string,
    onEvent: (frame: OrvoBleFrame) => void,
    {
      utcNow = () => new Date(trueNow()),
      delay = wait,
      scheduleIds = new LightScheduleIdAllocator(),
    }: LightStripSessionOptions = {},
  ) {
    this.transport = transport
    this.yardTimeZone = yardTimeZone
    this.utcNow = utcNow
    this.delay = delay
    this.scheduleIds = scheduleIds
    this.queue = new LightCommandQueue(
      transport,
      { serviceUuid: service, characteristicUuid: rx },
      { serviceUuid: service, characteristicUuid: tx },
      { onEvent },
    )
    this.musicDispatcher = new LatestValueDispatcher((frame) =>
      this.queue.sendLatestOnly((sequence) => createPushMusicFeaturesCommand(sequence, frame)),
    )
  }

  get id(): string {
    return `${this.transport.peripheralId}:${this.transport.generation}`
  }

  /** Without a snapshot, news is dropped. */
  update(news: Partial<LightStripSessionSnapshot>): void {
    if (this.snapshot) this.snapshot = { ...this.snapshot, ...news }
  }

  forgetStrip(): void {
    this.epoch += 1
    this.negotiatedFeatureBits = null
    this.snapshot = null
    this.profileRead = null
    this.topologyPreview = null
    this.wifiProvisioningState = null
    this.schedules = new Map()
    this.scheduleCacheVersion += 1
  }

  /** For the end of a longer exchange, whose result is worthless once the strip was greeted anew or is gone. */
  assertCurrent(epoch: number): void {
    if (epoch !== this.epoch || !this.transport.isCurrent()) {
      throw new BleFoundationError('ble_stale_session', false)
    }
  }
}
