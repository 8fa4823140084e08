/*
 * Checks which zones turnsAfterStop still lists, by running one fixed rotation past different stop
 * times, clock times and masks of disabled sites.
 */
import { expect, test } from 'vitest'
import { DEVICE_CAPABILITIES } from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { createDefaultSettingsSnapshot } from '../../../irrigation/model/settings'
import { turnsAfterStop } from './coming-turns'

/**
 * Without an offset the string is read as local time, whatever zone the machine is in.
 */
const at = (localTime: string) => new Date(`2024-06-03T${localTime}`).getTime()

/** Zones 1 to 4 water for ten minutes each, from 6:00 on. */
const turns = (closedByHandAt: number | null, now: number, disabledSiteMask = 0) =>
  turnsAfterStop(
    {
      capabilities: DEVICE_CAPABILITIES.RQ168TN,
      snapshot: { settings: { ...createDefaultSettingsSnapshot(8), disabledSiteMask } } as never,
      confirmedPrograms: [
        wateringProgram({
          lastDownloadedAt: at('00:00'),
          startTimesSeconds: [6 * 3600],
          siteDurationsSeconds: { 1: 600, 2: 600, 3: 600, 4: 600 },
        }),
      ],
      closedByHandAt,
    },
    now,
  ).map(({ siteNumber }) => siteNumber)

test('after a stop the zones are told that still get their turn, until the last has begun', () => {
  expect(turns(null, at('06:05'))).toEqual([])
  expect(turns(at('06:05'), at('06:05'))).toEqual([2, 3, 4])
  // Zone 2 began at 6:10, so at 6:12 it is no longer to come.
  expect(turns(at('06:05'), at('06:12'))).toEqual([3, 4])
  // The lowest bit stands for zone 1, so 0b0110 disables zones 2 and 3.
  expect(turns(at('06:05'), at('06:05'), 0b0110)).toEqual([4])
  // Zone 4, the last, began at 6:30.
  expect(turns(at('06:05'), at('06:31'))).toEqual([])
  // At 5:00 no rotation was under way that could go on.
  expect(turns(at('05:00'), at('05:00'))).toEqual([])
  // A controller whose clock is a little ahead has begun.
  expect(turns(at('05:59:45'), at('05:59:45'))).toEqual([2, 3, 4])
})
