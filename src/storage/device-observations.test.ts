/*
 * Checks which of two observations of a device the repository keeps. Each test starts with a new
 * database in memory that holds one light strip, and a clock that stands at 1000. Observations are
 * saved one after the other and the remaining one is read back.
 */
import { beforeEach, expect, test } from 'vitest'
import type { DeviceObservation } from '../domain'
import { lightStrip, openTestDatabase } from './database.fixture'
import { LocalDeviceRepository } from './local-device-repository'

let devices: LocalDeviceRepository

beforeEach(async () => {
  const database = await openTestDatabase()
  // The fixed clock gives `updatedAt` and is the "now" that observation times are measured
  // against.
  devices = new LocalDeviceRepository(
    async () => database,
    () => 1_000,
  )
  await devices.save(lightStrip())
})

const observation = (changes: Partial<DeviceObservation> = {}): DeviceObservation => ({
  deviceId: 'strip',
  source: 'ble',
  sessionId: 'peripheral:1',
  observedAt: 100,
  quality: 'reported',
  state: { kind: 'light-strip', power: true, brightness: 40 },
  ...changes,
})

test('gives back what was observed', async () => {
  expect(await devices.getObservation('strip')).toBeNull()
  await devices.saveObservation(observation())
  // Strict, so a missing `deviceRevision` must not come back as a key with undefined.
  expect(await devices.getObservation('strip')).toStrictEqual({
    observation: observation(),
    updatedAt: 1_000,
  })
  await expect(devices.saveObservation(observation({ deviceId: 'unknown' }))).rejects.toThrow('FOREIGN KEY')
})

/**
 * Null means no revision. An older time loses even with a higher revision. A later time wins,
 * unless the same session brings a lower revision (4 after 5). At the same time only a higher
 * revision of the same session wins, or a first one after none.
 */
type Arrival = { at: number; session: string; stored: number | null; arriving: number | null; wins: boolean }

// The stored observation is of time 100 and session "1".
test.each<Arrival>([
  { at: 99, session: '1', stored: 5, arriving: 9, wins: false },
  { at: 99, session: '2', stored: null, arriving: null, wins: false },
  { at: 101, session: '2', stored: 5, arriving: 1, wins: true },
  { at: 101, session: '1', stored: null, arriving: 1, wins: true },
  { at: 101, session: '1', stored: 5, arriving: null, wins: true },
  { at: 101, session: '1', stored: 5, arriving: 5, wins: true },
  { at: 101, session: '1', stored: 5, arriving: 4, wins: false },
  { at: 100, session: '2', stored: 5, arriving: 6, wins: false },
  { at: 100, session: '1', stored: null, arriving: null, wins: false },
  { at: 100, session: '1', stored: null, arriving: 1, wins: true },
  { at: 100, session: '1', stored: 5, arriving: 6, wins: true },
  { at: 100, session: '1', stored: 5, arriving: 5, wins: false },
])('time $at, session $session, revision $stored then $arriving: replaces = $wins', async (arrival) => {
  const first = observation({ sessionId: '1', deviceRevision: arrival.stored ?? undefined })
  // The state differs from the first one's, which tells the two apart even where time, session and
  // revision are equal.
  const second = observation({
    sessionId: arrival.session,
    observedAt: arrival.at,
    deviceRevision: arrival.arriving ?? undefined,
    state: { kind: 'light-strip', power: false, brightness: 0 },
  })
  await devices.saveObservation(first)
  await devices.saveObservation(second)

  expect((await devices.getObservation('strip'))?.observation).toEqual(arrival.wins ? second : first)
})

test('after the phone’s clock was set back, what is observed then counts', async () => {
  // 5000 lies ahead of the clock's 1000, so the stored time can't hold back the earlier 900.
  await devices.saveObservation(observation({ observedAt: 5_000 }))
  await devices.saveObservation(observation({ observedAt: 900 }))
  expect((await devices.getObservation('strip'))?.observation.observedAt).toBe(900)
})
