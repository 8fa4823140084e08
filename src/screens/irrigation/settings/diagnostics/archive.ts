// One ZIP file with everything that support may know: the controller, the app's latest errors, the log.

import { strToU8, Zip, ZipDeflate } from 'fflate'
import type { DiagnosticExportFile, DiagnosticsSummary } from '../../../../ble'
import type { ErrorDiagnostic } from '../../../../cloud'
import { trueNow } from '../../../../platform/clock'

/**
 * Becomes logs/manifest.json. It sets the log files that went into the archive beside the limits
 * and losses of the log they came from.
 */
type DiagnosticArchiveManifest = {
  generatedAt: string
  fileCount: number
  totalBytes: number
  retentionDays: number
  maximumBytes: number
  droppedEventCount: number
  detailedModeActive: boolean
}

type ArchiveContents = {
  /** The controller, as JSON. */
  summary: string
  errors: readonly ErrorDiagnostic[]
  /** Oldest first. */
  logFiles: readonly DiagnosticExportFile[]
  log: DiagnosticsSummary
  now?: number
}

/**
 * Takes all its content as text and reads no store by itself. The totals count the files handed
 * over, going by their stated sizes, while limits, dropped events and detailed mode come from the
 * log's summary. A fixed now makes the manifest repeatable.
 */
export function buildDiagnosticArchive(contents: ArchiveContents): Promise<Uint8Array> {
  const { summary, errors, logFiles, log, now = trueNow() } = contents
  const manifest: DiagnosticArchiveManifest = {
    generatedAt: new Date(now).toISOString(),
    fileCount: logFiles.length,
    totalBytes: logFiles.reduce((total, { size }) => total + size, 0),
    retentionDays: log.retentionDays,
    maximumBytes: log.maximumBytes,
    droppedEventCount: log.droppedEventCount,
    detailedModeActive: log.detailedMode.active,
  }
  return zip([
    ['diagnostics.json', summary],
    ['app-errors.json', JSON.stringify(errors, null, 2)],
    ['logs/manifest.json', JSON.stringify(manifest, null, 2)],
    ...logFiles.map(({ name, contents }) => [`logs/${name}`, contents] as const),
  ])
}

const pieceBytes = 32 * 1024

/** The same thread serves Bluetooth, so it gets a turn after every piece. */
async function zip(entries: readonly (readonly [name: string, text: string])[]): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  // The chunks have to stay in the order in which they arrive, as the ZIP's list of entries points
  // to byte positions in the whole.
  const archive = new Zip((error, chunk) => {
    if (error) throw error
    chunks.push(chunk)
  })
  for (const [name, text] of entries) {
    const entry = new ZipDeflate(name, { level: 6 })
    archive.add(entry)
    const bytes = strToU8(text)
    // 70,000 bytes go in as 32,768, 32,768 and 4,464, since subarray stops at the end by itself.
    // An empty text skips the loop.
    for (let start = 0; start < bytes.length; start += pieceBytes) {
      entry.push(bytes.subarray(start, start + pieceBytes))
      await new Promise((resolve) => setTimeout(resolve))
    }
    // The empty last piece closes the entry, also one without any text. Without it the archive
    // could not be finished.
    entry.push(new Uint8Array(), true)
  }
  archive.end()
  return joined(chunks)
}

function joined(chunks: readonly Uint8Array[]): Uint8Array {
  // The full length is summed first, so each chunk is copied just once.
  const whole = new Uint8Array(chunks.reduce((length, chunk) => length + chunk.length, 0))
  let end = 0
  for (const chunk of chunks) {
    whole.set(chunk, end)
    end += chunk.length
  }
  return whole
}

/** Such as "TIDRO-RQ164TN-20270101-093000.zip", in UTC. */
export function tidroDiagnosticFileName(model: string, now = trueNow()): string {
  // Each run of other characters becomes one hyphen, so one at either end is all there is to cut:
  // " RQ164TN (v2) " gives "RQ164TN-v2", and " ** " leaves nothing and falls back to "controller".
  const name = model.replace(/[^a-z\d]+/gi, '-').replace(/^-|-$/g, '') || 'controller'
  // "2027-01-01T09:30:05.000Z" becomes "20270101T093005.000Z" and splits into date, time and
  // "000Z", which is dropped.
  const [date, time] = new Date(now).toISOString().replace(/[-:]/g, '').split(/[T.]/)
  return `TIDRO-${name}-${date}-${time}.zip`
}
