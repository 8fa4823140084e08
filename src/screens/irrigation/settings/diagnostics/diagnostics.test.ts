import { inflateRawSync } from 'node:zlib'
import { expect, test } from 'vitest'
import type { DiagnosticsSummary } from '../../../../ble'
import type { LocalDevice } from '../../../../domain'
import { initI18nForTests } from '../../../../i18n'
import type { Downloads } from '../../../../platform/downloads'
import { createFiles } from '../../../../platform/files.node'
import { buildDiagnosticArchive, tidroDiagnosticFileName } from './archive'
import { formatRemaining } from './log-texts'
import { saveTidroDiagnosticArchive } from './save-archive'
import { buildDiagnosticSummary } from './summary'

// The texts are expected in English, such as "Downloads > a.zip" and "Off", so the language has to
// be ready before a test runs.
await initI18nForTests('en')

const log: DiagnosticsSummary = {
  ...{ fileCount: 1, totalBytes: 0, oldestEventAt: null, newestEventAt: null, retentionDays: 7 },
  ...{ maximumBytes: 10_485_760, droppedEventCount: 3, storageAvailable: true },
  detailedMode: { active: true, expiresAt: 1, remainingMs: 1 },
}

/** By the list at the archive's end, as any other program finds them. */
function unzip(archive: Uint8Array): Map<string, string> {
  const bytes = Buffer.from(archive)
  // The record that closes a ZIP is searched from the back, because its signature could also turn
  // up by chance in compressed data.
  const end = bytes.lastIndexOf(Buffer.from('PK\x05\x06'))
  const files = new Map<string, string>()
  // This record holds the number of entries at byte 10 and the offset of their list at byte 16.
  let entry = bytes.readUInt32LE(end + 16)
  for (let count = bytes.readUInt16LE(end + 10); count > 0; count--) {
    const nameLength = bytes.readUInt16LE(entry + 28)
    const name = bytes.toString('utf8', entry + 46, entry + 46 + nameLength)
    const header = bytes.readUInt32LE(entry + 42)
    // The data follows the local header: 30 fixed bytes, then a name and an extra field. Their
    // lengths are read from this header, as the extra field may differ from the one in the list.
    const start = header + 30 + bytes.readUInt16LE(header + 26) + bytes.readUInt16LE(header + 28)
    // The compressed size comes from the list, because a ZIP written as a stream knows it only
    // after the data.
    const compressed = bytes.subarray(start, start + bytes.readUInt32LE(entry + 20))
    files.set(name, inflateRawSync(compressed).toString())
    // A list entry has 46 fixed bytes, followed by name, extra field and comment. All three count,
    // or the next entry would be read from the wrong place.
    entry += 46 + nameLength + bytes.readUInt16LE(entry + 30) + bytes.readUInt16LE(entry + 32)
  }
  return files
}

test('the archive holds everything unchanged, and leaves time for other work', async () => {
  // A line has 28 characters but 32 bytes in UTF-8, so a size taken from the string's length would
  // be wrong. The 9,000 lines make 288,000 bytes, which are compressed in nine pieces.
  const contents = '{"name":"气压 ble.connected"}\n'.repeat(9_000)
  const size = Buffer.byteLength(contents)
  let turns = 0
  // Stands for the other work on the thread. It can count only while the archive builder waits
  // between pieces.
  const others = setInterval(() => turns++)
  const archive = await buildDiagnosticArchive({
    ...{ summary: '{}', errors: [], log, now: 0 },
    logFiles: [{ name: 'events.jsonl', contents, size, lastModified: 0 }],
  })
  clearInterval(others)

  const files = unzip(archive)
  expect([...files.keys()]).toEqual([
    ...['diagnostics.json', 'app-errors.json', 'logs/manifest.json', 'logs/events.jsonl'],
  ])
  expect(files.get('logs/events.jsonl')).toBe(contents)
  expect(files.get('app-errors.json')).toBe('[]')
  expect(JSON.parse(files.get('logs/manifest.json') ?? '')).toEqual({
    ...{ generatedAt: '1970-01-01T00:00:00.000Z', fileCount: 1, totalBytes: size, retentionDays: 7 },
    ...{ maximumBytes: 10_485_760, droppedEventCount: 3, detailedModeActive: true },
  })
  // The log's nine pieces and one for each of the three small files give twelve pauses. The bound
  // is far lower, since timers don't keep exact time.
  expect(turns).toBeGreaterThan(3)
})

test.each([
  { model: ' RQ164TN (v2) ', fileName: 'TIDRO-RQ164TN-v2-20270101-093005.zip' },
  { model: ' ** ', fileName: 'TIDRO-controller-20270101-093005.zip' },
])('the archive of "$model" is called $fileName', ({ model, fileName }) =>
  expect(tidroDiagnosticFileName(model, Date.UTC(2027, 0, 1, 9, 30, 5))).toBe(fileName),
)

// Goes through three cases with one set of files: a save to the downloads, a failed one, and a
// phone without downloads.
test('the archive goes where its user finds it, and leaves nothing behind', async () => {
  const files = createFiles()
  const saved: string[] = []
  const downloads: Downloads = {
    requestPermission: async () => 'granted',
    // The file is read during the call, because the copy in the cache is gone once the save has
    // ended.
    add: async (path, fileName) => void saved.push(`${fileName}: ${await files.read(path)}`),
  }
  const file = { archive: new TextEncoder().encode('zip'), fileName: 'a.zip' }
  const android = await saveTidroDiagnosticArchive(file, { files, downloads })
  expect([android.displayPath, saved]).toEqual(['Downloads > a.zip', ['a.zip: zip']])

  const add = () => Promise.reject(new Error('disk_full'))
  const failure = saveTidroDiagnosticArchive(file, { files, downloads: { ...downloads, add } })
  await expect(failure).rejects.toThrow('disk_full')
  // Covers the successful save as well as the failed one, as both wrote to this cache folder.
  expect(await files.list(files.cacheFolder)).toEqual([])

  // The second round meets a folder and a file that already exist, and must still succeed.
  for (let time = 0; time < 2; time++) await saveTidroDiagnosticArchive(file, { files, downloads: null })
  expect(await files.read(`${files.documentsFolder}/TIDRO-Diagnostics/a.zip`)).toBe('zip')
})

test('the summary names no controller, also before the first connection', () => {
  const device = {
    ...{ model: 'RQ164TN', driverId: 'tidro', identityQuality: 'stable', hardwareId: 'A4:C1:38:0F:42:40' },
  } as LocalDevice
  const summary = JSON.parse(buildDiagnosticSummary(device, null, 0))
  // Redaction changes more than strings: the boolean for the hardware identity comes out as
  // "[REDACTED]", and the empty list of fields as "[array:0]".
  expect(summary).toEqual({
    ...{ generatedAt: '1970-01-01T00:00:00.000Z', model: 'RQ164TN', driverId: 'tidro' },
    ...{ identityQuality: 'stable', hardwareIdentityAvailable: '[REDACTED]', connectionState: 'not-created' },
    ...{ connectionError: null, bleLocatorSummary: '[REDACTED]', firmwareVersion: null },
    ...{ protocolCapabilities: null, confirmedSettingFields: '[array:0]', runtimeCapturedAt: null },
  })
})

test('the time that is left is short', () => {
  const remaining = (remainingMs: number) =>
    formatRemaining({ active: remainingMs > 0, expiresAt: null, remainingMs })
  // 59,001 ms is rounded up to 60 seconds and so carries into the minutes. Zero counts as inactive
  // here and gives the word instead of "00:00".
  expect([900_000, 59_001, 0].map(remaining)).toEqual(['15:00', '01:00', 'Off'])
})
