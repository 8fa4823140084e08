/*
 * Covers how a reported power enters the records of a device, how older and newer records are
 * merged, and how the cloud is asked again after a command. State versions decide throughout the
 * first two, so the builders take a version first and put it into the name as well. The reading
 * back runs against scripted answers and a sleep that returns at once.
 */
import { describe, expect, test, vi } from 'vitest'
import type { CloudDeviceDetail, CloudDeviceListItem } from '../../cloud'
import {
  type CloudPowerReport,
  confirmedCloudPowerReportFromReceipt,
  mergeCloudDevicePages,
  preserveNewerCloudDetailPower,
  projectConfirmedCloudPower,
  readCloudPowerAfterControl,
} from './cloud-power'

const observedAt = '2027-01-01T08:00:00Z'

/**
 * The name tells which record the remaining fields came from once power has been taken from
 * another. With `on` null there is no endpoint at all, so a report has to add one rather than
 * replace it.
 */
const item = (stateVersion: number | null, on: boolean | null = false, deviceId = 'strip') =>
  ({
    deviceId,
    name: `version ${stateVersion}`,
    stateVersion,
    onOff: on === null ? [] : [{ endpointId: '1', on, observedAt: null }],
    runtimeUpdatedAt: 'earlier',
  }) as Partial<CloudDeviceListItem> as CloudDeviceListItem

const detail = (stateVersion: number | null, on = false): CloudDeviceDetail =>
  Object.assign({ deviceId: 'strip' } as CloudDeviceDetail, { runtime: item(stateVersion, on) })

const report = (stateVersion: number | null): CloudPowerReport => ({ on: true, stateVersion, observedAt })

// Only a lower number is refused, 7 against 9. An equal one is taken, and so is any pair in which
// one side has no number.
test.each([
  { known: 9, reported: 7, isTaken: false },
  { known: 9, reported: 9, isTaken: true },
  { known: 9, reported: null, isTaken: true },
  { known: null, reported: 1, isTaken: true },
])(
  'a report of version $reported against version $known is taken: $isTaken',
  ({ known, reported, isTaken }) => {
    const fresh = { endpointId: '1', on: true, observedAt }
    // A report without a version leaves the known one in place: null against 9 stays 9.
    const shown = { stateVersion: reported ?? known, onOff: [fresh] }
    // The report's time moves `runtimeUpdatedAt` of the item only; the detail's runtime keeps
    // 'earlier'.
    expect(projectConfirmedCloudPower(item(known), detail(known), report(reported))).toEqual(
      isTaken
        ? {
            item: { ...item(known), ...shown, runtimeUpdatedAt: observedAt },
            detail: { deviceId: 'strip', runtime: { ...item(known), ...shown } },
            report: report(reported),
          }
        : null,
    )
    // What one of the two records knows better counts for both.
    expect(projectConfirmedCloudPower(item(null, null), detail(known), report(reported)) !== null).toBe(
      isTaken,
    )
  },
)

test('only a confirmed receipt of the cloud tells the power', () => {
  // Neither -1 nor the number 5 is usable as a version or a time. Both become null, yet the power
  // itself still counts.
  const result = { reportedPower: true, reportedStateVersion: -1, reportedObservedAt: 5 }
  const receipt = { operationId: 'tap', route: 'cloud', status: 'confirmed', result } as const
  expect(confirmedCloudPowerReportFromReceipt(receipt)).toEqual({
    on: true,
    stateVersion: null,
    observedAt: null,
  })
  expect(confirmedCloudPowerReportFromReceipt({ ...receipt, route: 'ble' })).toBeNull()
  expect(confirmedCloudPowerReportFromReceipt({ ...receipt, status: 'accepted' })).toBeNull()
  expect(confirmedCloudPowerReportFromReceipt({ ...receipt, result: { reportedPower: null } })).toBeNull()
})

test('later records keep the newest power, and take everything else', () => {
  // Version 4 is older than 5, so 'strip' keeps its power and version but takes the new name.
  // 'other' is missing from the page and stays; 'new' goes to the end.
  const merged = mergeCloudDevicePages(
    [item(5, true), item(1, true, 'other')],
    [item(9, true, 'new'), item(4)],
  )
  expect(merged).toEqual([
    { ...item(5, true), name: 'version 4' },
    item(1, true, 'other'),
    item(9, true, 'new'),
  ])

  // Previous, fresh, listed: the newest moves from 2 to 3 to 4, while the name stays that of the
  // fresh detail.
  const versions = [detail(3, true), detail(2), item(4, true)] as const
  expect(preserveNewerCloudDetailPower(...versions).runtime).toMatchObject({
    stateVersion: 4,
    name: 'version 2',
    onOff: [{ on: true }],
  })
  // At equal versions the fresh record wins, so the power goes from on to off.
  expect(preserveNewerCloudDetailPower(detail(2, true), detail(2), null)).toEqual(detail(2))
})

describe('after a command the cloud is asked', () => {
  const ask = (answers: (CloudPowerReport | null)[]) => {
    const read = vi.fn(async () => {
      // The last answer is never used up, so it repeats for every further attempt. A null makes
      // the read fail.
      const answer = answers.length > 1 ? answers.shift() : answers[0]
      if (!answer) throw new Error('out_of_reach')
      return answer
    })
    const sleep = vi.fn(async () => {})
    return { read, sleep, outcome: readCloudPowerAfterControl(read, true, () => {}, sleep) }
  }

  test('until the strip reports what was commanded', async () => {
    // A failed read and a report of the wrong power each cost one pause; the third answer matches
    // and ends the asking.
    const { sleep, outcome } = ask([null, { ...report(1), on: false }, report(2)])
    expect(await outcome).toEqual(report(2))
    expect(sleep.mock.calls).toEqual([[500], [500]])
  })

  test('ten times at most', async () => {
    const old = { ...report(1), on: false }
    // Failures after a report don't erase it.
    expect(await ask([old, null]).outcome).toEqual(old)
    const { read, sleep, outcome } = ask([null])
    expect(await outcome).toBeNull()
    // No pause follows the tenth read, hence nine.
    expect([read.mock.calls.length, sleep.mock.calls.length]).toEqual([10, 9])
  })
})
