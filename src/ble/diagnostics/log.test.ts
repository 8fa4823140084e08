/*
 * Runs the diagnostics log against the Node file system, through its public methods. Two clocks
 * matter here: the log reads its time from an injected `now`, and its delayed writes and expiry
 * hang on faked timers, so `wait` moves both by the same amount. File work stays truly
 * asynchronous. The tests therefore await `flush`, `getSummary` or an export, which queue behind
 * earlier writes, before they look at what was stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFiles } from '../../platform/files.node'
import {
  DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES,
  DEVICE_DIAGNOSTIC_RETENTION_MS,
  diagnosticFilesToPrune,
  LocalDeviceDiagnostics,
} from './index'

const start = Date.parse('2026-05-01T12:00:00.000Z')

// Files answer in real time, so only the log's own timer and clock are ours.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

/**
 * The default argument is evaluated anew on each call, so two logs share files only when a test
 * passes the same file system to both.
 */
function openLog(fileSystem = createFiles()) {
  let now = start
  const directory = `${fileSystem.documentsFolder}/device-diagnostics`
  const log = new LocalDeviceDiagnostics({ fileSystem, now: () => now })
  return {
    log,
    fileSystem,
    directory,
    record: (name: string, extra = {}) => log.record({ category: 'ble', name, ...extra }),
    // The clock moves before the timers fire, so a callback that asks for the time already sees
    // the end of the wait.
    wait: (ms: number) => {
      now += ms
      vi.advanceTimersByTime(ms)
    },
    // Exporting writes out waiting lines first, so nothing recorded before is missed. Without
    // `trimEnd` the last newline would leave an empty piece that `JSON.parse` refuses.
    async lines() {
      const files = await log.readExportFiles()
      return files.flatMap(({ contents }) =>
        contents
          .trimEnd()
          .split('\n')
          .map((line) => JSON.parse(line)),
      )
    },
  }
}

test('an event is one redacted line in the file of its UTC day', async () => {
  const { log, record, wait } = openLog()
  // From noon this is 43,199,999 ms, the last millisecond of the UTC day; the single millisecond
  // waited below opens the next day's file.
  wait(Date.parse('2026-05-01T23:59:59.999Z') - start)
  record('ble.device D4:C1:38:F0:1B:2E', { data: { token: 'x', name: 'Grün' } })
  wait(1)
  record('later', { level: 'error' })
  const [first, second] = await log.readExportFiles()
  expect(first).toMatchObject({
    name: 'device-events-2026-05-01-000.jsonl',
    contents:
      '{"schemaVersion":1,"occurredAt":"2026-05-01T23:59:59.999Z","elapsedMs":1777679999999,"level":"info",' +
      '"category":"ble","name":"ble.device [DEVICE_LOCATOR]","detailMode":false,' +
      '"data":{"token":"[REDACTED]","name":"Grün"}}\n',
  })
  // The "ü" takes two bytes in UTF-8, so a size counted in characters would come out one too
  // small.
  expect(first?.size).toBe(new TextEncoder().encode(first?.contents).length)
  expect(second?.name).toBe('device-events-2026-05-02-000.jsonl')
})

test.each([
  { counter: '000', spareBytes: 0, goesInto: '000' },
  { counter: '000', spareBytes: -1, goesInto: '001' },
  { counter: '999', spareBytes: -1, goesInto: '999' },
])(
  'with $spareBytes bytes to spare in file $counter a line goes into $goesInto',
  async ({ counter, spareBytes, goesInto }) => {
    // A separate log measures the line first. Both logs start at the same time, so the same event
    // has the same length in each.
    const probe = openLog()
    probe.record('x')
    const lineBytes = (await probe.log.getSummary()).totalBytes

    const { log, record, fileSystem, directory } = openLog()
    await fileSystem.makeFolder(directory)
    const path = (name: string) => `${directory}/device-events-2026-05-01-${name}.jsonl`
    // With 0 bytes to spare the line ends exactly at 524,288 and still fits; with -1 it would pass
    // that by one byte and moves to the next counter. After 999 there is no next one, so the line
    // goes there regardless.
    await fileSystem.write(path(counter), '-'.repeat(524_288 - lineBytes - spareBytes))
    record('x')
    await log.flush()
    expect(await fileSystem.read(path(goesInto))).toContain('"name":"x"')
  },
)

test('detail events are kept for 15 minutes after detail mode was switched on, and sampled', async () => {
  const { log, record, wait, lines } = openLog()
  const detail = { detailOnly: true, sampleKey: 'read', minimumIntervalMs: 2000 }
  record('too early', detail)
  log.startDetailedMode()
  record('first', detail)
  // One millisecond short of the 2,000 ms interval, so the event is left out; the next wait
  // completes the interval.
  wait(1999)
  record('too soon', detail)
  wait(1)
  record('second', detail)
  // Starting again at 2,000 ms counts a full 900,000 ms from there, hence an end at 902,000.
  log.startDetailedMode()
  expect(log.getDetailedModeSnapshot()).toEqual({
    active: true,
    expiresAt: start + 902_000,
    remainingMs: 900_000,
  })
  wait(900_000)
  record('too late', detail)
  // Detail mode has already run out by now, so no "stopped" event joins the expected list.
  log.stopDetailedMode()
  expect((await lines()).map(({ name, detailMode }) => [name, detailMode])).toEqual([
    ['diagnostics.detail.started', true],
    ['first', true],
    ['second', true],
    ['diagnostics.detail.started', true],
    ['diagnostics.detail.expired', false],
  ])
})

// Only a number later than the current time brings detail mode back. An end equal to now is over,
// and a quoted number counts as unreadable.
test.each([
  { saved: `{"expiresAt":${start + 600_000}}`, remainingMs: 600_000 },
  { saved: `{"expiresAt":${start}}`, remainingMs: 0 },
  { saved: `{"expiresAt":"${start + 600_000}"}`, remainingMs: 0 },
  { saved: 'broken', remainingMs: 0 },
])('after a restart $saved leaves $remainingMs ms of detail mode', async ({ saved, remainingMs }) => {
  const { log, fileSystem, directory } = openLog()
  const path = `${directory}/detail-mode.json`
  await fileSystem.makeFolder(directory)
  await fileSystem.write(path, saved)
  expect((await log.getSummary()).detailedMode.remainingMs).toBe(remainingMs)
  expect(await fileSystem.exists(path)).toBe(remainingMs > 0)
})

test('the lines of a tap are written together, once it is through', async () => {
  const fileSystem = createFiles()
  const append = vi.spyOn(fileSystem, 'append')
  const { log, record, wait } = openLog(fileSystem)
  record('ble.connect.requested')
  wait(100)
  record('ble.connect.completed')
  // `setImmediate` isn't faked, so this gives file work a real chance to run and a premature write
  // would show.
  await new Promise(setImmediate)
  expect(append).not.toHaveBeenCalled()
  // The timer dates from the first event: 100 + 150 makes the 250 ms after which both lines go
  // out.
  wait(150)
  await log.flush()
  expect(append).toHaveBeenCalledOnce()
})

test('events beyond 200 waiting ones are dropped and counted', async () => {
  const { log, record } = openLog()
  const changed = vi.fn()
  log.subscribe(changed)
  // The loop never yields, so no write can finish and free a place: 200 events are taken, and the
  // last two are dropped with one notification each.
  for (let count = 0; count < 202; count += 1) record('event')
  expect(changed).toHaveBeenCalledTimes(2)
  expect((await log.getSummary()).droppedEventCount).toBe(2)
  expect(await log.clear()).toBe(true)
  expect(await log.getSummary()).toMatchObject({ fileCount: 0, droppedEventCount: 0, storageAvailable: true })
})

test('clearing and exporting leave other files alone', async () => {
  const { log, fileSystem, directory } = openLog()
  await fileSystem.makeFolder(directory)
  // The second name resembles a log file, but its month has one digit.
  for (const name of ['notes.txt', 'device-events-2026-5-01-000.jsonl']) {
    await fileSystem.write(`${directory}/${name}`, 'mine')
  }
  expect(await log.readExportFiles()).toEqual([])
  await log.clear()
  expect(await fileSystem.list(directory)).toHaveLength(2)
})

test('without storage events are counted as lost and nobody fails', async () => {
  const broken = () => Promise.reject(new Error('disk full'))
  const { log, record } = openLog({ ...createFiles(), makeFolder: broken })
  record('lost')
  expect(await log.readExportFiles()).toEqual([])
  expect(await log.clear()).toBe(false)
  // One loss is the event and the other the failed export. The failed clearing and this summary
  // add nothing to the count.
  expect(await log.getSummary()).toMatchObject({
    storageAvailable: false,
    droppedEventCount: 2,
    oldestEventAt: null,
  })
})

test('old files go first, then the oldest until the rest fits', () => {
  const now = DEVICE_DIAGNOSTIC_RETENTION_MS * 2
  const cutOff = now - DEVICE_DIAGNOSTIC_RETENTION_MS
  const half = DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES / 2
  const file = (path: string, lastModified: number, size: number) => ({ path, lastModified, size })
  // Both files sit on a limit: "on time" has exactly the age still allowed, and together they fill
  // the total to the byte.
  const kept = [file('new', now, half), file('on time', cutOff, half)]
  expect(diagnosticFilesToPrune([...kept, file('late', cutOff - 1, 1)], now)).toEqual(['late'])
  // One byte over the total costs the oldest file, not the one that tipped the balance.
  expect(diagnosticFilesToPrune([...kept, file('one too much', now - 1, 1)], now)).toEqual(['on time'])
})
