/*
 * Follows watering records from a flat list to dated sections, and from there to sections whose
 * rows are folded away. The sections built in the first test are the input of its collapsing step.
 */
import { expect, test, vi } from 'vitest'
import { buildRecordSections, collapseRecordSections, formatRecordTime, recordModeHelp } from './record-list'

const record = (id: number, startedAt: string, siteNumber = 1) => ({
  id,
  deviceId: 'valves',
  siteNumber,
  mode: 0,
  resultCode: 0,
  startedAtSeconds: Date.parse(startedAt) / 1000,
  durationSeconds: 60,
})

test('puts the newest records first, under their local dates', () => {
  // Tokyo is nine hours ahead of UTC, so 15:00 UTC is midnight there: record 3 opens 2 June, and
  // record 1, a minute earlier, closes 1 June.
  vi.stubEnv('TZ', 'Asia/Tokyo')
  const records = [
    record(1, '2024-06-01T14:59:00Z'),
    record(2, '2024-06-02T01:00:00Z'),
    record(3, '2024-06-01T15:00:00Z', 2),
    record(4, '2024-06-02T01:00:00Z'),
  ]
  // Records 2 and 4 start together, so the higher id goes first.
  const sections = buildRecordSections(records, 0)
  expect(sections.map(({ title, data }) => [title, data.map(({ id }) => id)])).toEqual([
    ['2024/06/02', [4, 2, 3]],
    ['2024/06/01', [1]],
  ])
  expect(formatRecordTime(records[0]?.startedAtSeconds ?? 0)).toBe('23:59')
  expect(buildRecordSections(records, 2)).toHaveLength(1)

  const [collapsed, open] = collapseRecordSections(sections, new Set(['2024/06/02']))
  expect(collapsed).toEqual({ title: '2024/06/02', data: [] })
  // An open section must stay the same object, not an equal copy.
  expect(open).toBe(sections[1])
})

test('the letters of the run modes', () => {
  const letters = (channelCount: number) =>
    recordModeHelp(channelCount).map(({ code, mode }) => `${code} ${mode}`)
  expect(letters(8)).toEqual(['M key-manual', 'T timer', 'C app-manual', 'R remote'])
  expect(letters(2)).toEqual(['C app-manual', 'T timer', 'M key-manual'])
})
