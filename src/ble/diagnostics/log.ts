// The app's lasting log of Bluetooth and app events, as JSON lines. Recording never waits and never fails: events
// are written together a little later, and those that can't be are counted.

import { appState } from '../../platform/app-state'
import { trueNow } from '../../platform/clock'
import { type Files, files as platformFiles } from '../../platform/files'
import { callListeners } from '../../platform/listeners'
import { createQueue } from '../../platform/queue'
import {
  DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES,
  DEVICE_DIAGNOSTIC_RETENTION_MS,
  type DiagnosticLine,
  DiagnosticLogFiles,
  oldestFirst,
  totalSize,
} from './log-files'
import { redactDiagnosticData, redactDiagnosticText } from './redaction'

export const DEVICE_DIAGNOSTIC_DETAIL_DURATION_MS = 900_000
/**
 * Counts lines from recording until their write has ended, not just those in `#waiting`. Half of
 * it also triggers an early write.
 */
const pendingWriteLimit = 200
/**
 * Counted in lines, so one write of 30 lines is enough to bring on a prune.
 */
const writesBetweenPrunes = 20
// Phones write files on the thread that also sends commands: a tap's own comes first.
const writeDelayMs = 250
const usualSampleIntervalMs = 250
const dayMs = 86_400_000

export type DiagnosticEventInput = {
  category: 'ble' | 'application'
  name: string
  level?: 'info' | 'warning' | 'error'
  data?: Readonly<Record<string, unknown>>
  /** Kept only while detail mode is on; with a sample key, at most once in the interval. */
  detailOnly?: boolean
  /**
   * Events with the same key share one interval, even when their names differ.
   */
  sampleKey?: string
  minimumIntervalMs?: number
}

export type DetailedModeSnapshot = { active: boolean; expiresAt: number | null; remainingMs: number }

export type DiagnosticsSummary = {
  fileCount: number
  totalBytes: number
  oldestEventAt: number | null
  newestEventAt: number | null
  retentionDays: number
  maximumBytes: number
  detailedMode: DetailedModeSnapshot
  droppedEventCount: number
  storageAvailable: boolean
}

export type DiagnosticExportFile = { name: string; contents: string; size: number; lastModified: number }

/**
 * An event passes through `record`, which filters it and turns it into a line, then sits in
 * `#waiting` until a timer, a full batch or other file work hands the batch to `#write`. File work
 * goes through the `#inTurn` queue, so appending, pruning, reading and clearing don't overlap.
 * Each job calls `#initialize` first where it needs the folder, which lets a log whose storage
 * failed once try again with the next job.
 */
export class LocalDeviceDiagnostics {
  readonly #files: Files
  readonly #logFiles: DiagnosticLogFiles
  readonly #detailModePath: string
  readonly #now: () => number
  readonly #listeners = new Set<() => void>()
  /**
   * When each sample key last let an event through. It is emptied when detail mode ends, so the
   * next period starts afresh.
   */
  readonly #sampledAt = new Map<string, number>()
  readonly #inTurn = createQueue()
  #isInitialized = false
  /** 0 while detail mode is off. */
  #detailEndsAt = 0
  #expiryTimer: ReturnType<typeof setTimeout> | undefined
  /** Recorded, and not yet on their way into a file. */
  #waiting: DiagnosticLine[] = []
  #writeTimer: ReturnType<typeof setTimeout> | undefined
  /**
   * Goes up when a line is accepted and down when its write ends, whether that succeeded or not.
   */
  #pendingWrites = 0
  #writesSincePrune = 0
  /**
   * Besides lost events this counts failed exports, failed prunes after a write and failed
   * attempts to save detail mode. Only a successful `clear` resets it.
   */
  #droppedEvents = 0

  constructor({
    fileSystem = platformFiles,
    directory = `${fileSystem.documentsFolder}/device-diagnostics`,
    now = trueNow,
  }: { fileSystem?: Files; directory?: string; now?: () => number } = {}) {
    this.#files = fileSystem
    this.#logFiles = new DiagnosticLogFiles(directory, fileSystem, now)
    this.#detailModePath = `${directory}/detail-mode.json`
    this.#now = now
  }

  record(event: DiagnosticEventInput) {
    const occurredAt = this.#now()
    // Asking may itself end detail mode, in which case the "expired" event is recorded before this
    // one.
    const detailMode = this.#isDetailedAt(occurredAt)
    if (event.detailOnly && !(detailMode && this.#passesSampling(event, occurredAt))) return
    if (this.#pendingWrites >= pendingWriteLimit) {
      this.#droppedEvents += 1
      this.#notify()
      return
    }
    try {
      // Building the line can throw, for example on a bigint, which JSON can't hold. Such an event
      // is counted as dropped, and the caller notices nothing.
      this.#waiting.push({ text: lineOf(event, occurredAt, detailMode), occurredAt })
    } catch {
      this.#droppedEvents += 1
      return
    }
    this.#pendingWrites += 1
    // Out of sight nobody waits for the app, and the system may end it at any time.
    const isSeen = appState.current() === 'active'
    // While the app is in view, up to 99 waiting lines are left to the timer; the hundredth sends
    // the batch at once.
    if (isSeen && this.#waiting.length < pendingWriteLimit / 2) {
      // An already running timer is kept, so a steady stream of events can't keep putting off the
      // write.
      this.#writeTimer ??= setTimeout(() => this.#writeWaiting(), writeDelayMs)
    } else {
      this.#writeWaiting()
    }
  }

  /** The listener hears of changes to detail mode, of events dropped for want of room and of a cleared log. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  getDetailedModeSnapshot(): DetailedModeSnapshot {
    const now = this.#now()
    const active = this.#isDetailedAt(now)
    return {
      active,
      expiresAt: active ? this.#detailEndsAt : null,
      remainingMs: Math.max(0, this.#detailEndsAt - now),
    }
  }

  startDetailedMode() {
    const expiresAt = this.#now() + DEVICE_DIAGNOSTIC_DETAIL_DURATION_MS
    // Comes before the file work and the event: `#initialize` then finds an end already set and
    // doesn't restore an older one, and the "started" event is itself marked as detailed.
    this.#enterDetailedMode(expiresAt)
    this.#withFiles(async () => {
      try {
        await this.#initialize()
        await this.#files.write(this.#detailModePath, JSON.stringify({ expiresAt }))
      } catch {
        this.#droppedEvents += 1
      }
    })
    this.record({
      category: 'application',
      name: 'diagnostics.detail.started',
      data: { durationSeconds: DEVICE_DIAGNOSTIC_DETAIL_DURATION_MS / 1000 },
    })
  }

  stopDetailedMode() {
    // Has to be read before leaving, which resets the end. If the time had just run out, this call
    // records "expired" and no "stopped" follows.
    const wasActive = this.#isDetailedAt(this.#now())
    this.#leaveDetailedMode()
    if (wasActive) this.record({ category: 'application', name: 'diagnostics.detail.stopped' })
  }

  async getSummary(): Promise<DiagnosticsSummary> {
    // A failure becomes null rather than an empty list, so that `storageAvailable` can tell broken
    // storage from a log without files.
    const files = await this.#withFiles(async () => {
      await this.#initialize()
      await this.#logFiles.prune()
      return this.#logFiles.list()
    }).catch(() => null)
    // These are the files' modification times, not times read from their lines.
    const times = (files ?? []).map(({ lastModified }) => lastModified)
    return {
      fileCount: times.length,
      totalBytes: totalSize(files ?? []),
      oldestEventAt: times.length > 0 ? Math.min(...times) : null,
      newestEventAt: times.length > 0 ? Math.max(...times) : null,
      retentionDays: DEVICE_DIAGNOSTIC_RETENTION_MS / dayMs,
      maximumBytes: DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES,
      detailedMode: this.getDetailedModeSnapshot(),
      droppedEventCount: this.#droppedEvents,
      storageAvailable: files !== null,
    }
  }

  /** Every log file whole, oldest first; none at all when one can't be read. */
  readExportFiles(): Promise<DiagnosticExportFile[]> {
    return this.#withFiles(async () => {
      try {
        await this.#initialize()
        await this.#logFiles.prune()
        const files = oldestFirst(await this.#logFiles.list())
        return await Promise.all(
          files.map(async ({ path, size, lastModified }) => ({
            name: path.slice(path.lastIndexOf('/') + 1),
            contents: await this.#files.read(path),
            size,
            lastModified,
          })),
        )
      } catch {
        this.#droppedEvents += 1
        return []
      }
    })
  }

  /** Whether every log file is gone. */
  clear(): Promise<boolean> {
    // Lines still waiting are written first and then deleted with the rest, so events from before
    // the call can't turn up afterwards. On failure the dropped count stays as it was.
    return this.#withFiles(async () => {
      try {
        await this.#initialize()
        await this.#logFiles.clear()
      } catch {
        return false
      }
      this.#droppedEvents = 0
      this.#notify()
      return true
    })
  }

  /** Completes when everything recorded so far has been dealt with. */
  async flush() {
    await this.#withFiles(async () => {})
  }

  /** In turn with all other work on the files, and after what was recorded before. */
  #withFiles<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#writeWaiting()
    return this.#inTurn(work)
  }

  #writeWaiting() {
    clearTimeout(this.#writeTimer)
    // Must be undefined again, or `??=` in `record` would never start another timer.
    this.#writeTimer = undefined
    const lines = this.#waiting
    // A fresh array takes events recorded while the old batch is being written; the batch itself
    // no longer changes.
    this.#waiting = []
    if (lines.length > 0) this.#inTurn(() => this.#write(lines))
  }

  async #write(lines: readonly DiagnosticLine[]) {
    // Until the append succeeds the whole batch is at stake; after that only the prune can fail,
    // which counts as one. For 30 lines that means 30 or 1.
    let lost = lines.length
    try {
      await this.#initialize()
      await this.#logFiles.append(lines)
      lost = 1
      this.#writesSincePrune += lines.length
      if (this.#writesSincePrune >= writesBetweenPrunes) {
        this.#writesSincePrune = 0
        await this.#logFiles.prune()
      }
    } catch {
      this.#droppedEvents += lost
    } finally {
      this.#pendingWrites -= lines.length
    }
  }

  async #initialize() {
    if (this.#isInitialized) return
    await this.#logFiles.makeFolder()
    // An end that is already set comes from this run of the app and wins over the saved one.
    if (this.#detailEndsAt === 0 && (await this.#files.exists(this.#detailModePath))) {
      await this.#restoreDetailedMode()
    }
    // Set before pruning, so a failed prune fails this job but doesn't make the next one restore
    // detail mode again.
    this.#isInitialized = true
    await this.#logFiles.prune()
  }

  /** Detail mode outlives a restart of the app. */
  async #restoreDetailedMode() {
    const expiresAt = await this.#readDetailModeEnd()
    // The user may have switched detail mode on while the file was being read.
    if (this.#detailEndsAt !== 0) return
    if (expiresAt > this.#now()) this.#enterDetailedMode(expiresAt)
    else await this.#removeDetailModeFile()
  }

  async #readDetailModeEnd(): Promise<number> {
    try {
      const { expiresAt } = JSON.parse(await this.#files.read(this.#detailModePath))
      // Anything but a number gives 0, which lies in the past, so the caller removes the file.
      return typeof expiresAt === 'number' ? expiresAt : 0
    } catch {
      return 0
    }
  }

  /**
   * Not a plain question: it ends detail mode when the clock has reached the end before the timer
   * fired. Expiring sets the end to 0 before it records, so the nested call from `record` stops
   * there.
   */
  #isDetailedAt(now: number) {
    if (this.#detailEndsAt !== 0 && this.#detailEndsAt <= now) this.#expireDetailedMode()
    return this.#detailEndsAt > now
  }

  #enterDetailedMode(expiresAt: number) {
    this.#detailEndsAt = expiresAt
    // Otherwise the timer of an earlier start would cut the extended period short.
    clearTimeout(this.#expiryTimer)
    this.#expiryTimer = setTimeout(() => this.#expireDetailedMode(), Math.max(0, expiresAt - this.#now()))
    this.#notify()
  }

  #expireDetailedMode() {
    // The timer and a clock check may both get here; only the first records the event.
    if (this.#detailEndsAt === 0) return
    this.#leaveDetailedMode()
    this.record({ category: 'application', name: 'diagnostics.detail.expired' })
  }

  #leaveDetailedMode() {
    this.#detailEndsAt = 0
    clearTimeout(this.#expiryTimer)
    this.#sampledAt.clear()
    this.#notify()
    // Queued, so a save of detail mode that was asked for earlier finishes before its file is
    // removed, and one asked for later comes after.
    this.#withFiles(() => this.#removeDetailModeFile())
  }

  async #removeDetailModeFile() {
    try {
      await this.#files.remove(this.#detailModePath)
    } catch {
      // Gone already, or looked at again with the next start of the app.
    }
  }

  #passesSampling(
    { sampleKey, minimumIntervalMs = usualSampleIntervalMs }: DiagnosticEventInput,
    now: number,
  ) {
    if (sampleKey === undefined) return true
    const sampledAt = this.#sampledAt.get(sampleKey)
    if (sampledAt !== undefined && now - sampledAt < Math.max(0, minimumIntervalMs)) return false
    // Only events let through move the time. With 2,000 ms, one kept at 0 blocks 1,999 but not
    // 2,000, and the blocked one doesn't lengthen the interval.
    this.#sampledAt.set(sampleKey, now)
    return true
  }

  #notify() {
    callListeners(this.#listeners)
  }
}

function lineOf(
  { level = 'info', category, name, data = {} }: DiagnosticEventInput,
  occurredAt: number,
  detailMode: boolean,
) {
  const event = {
    schemaVersion: 1,
    occurredAt: new Date(occurredAt).toISOString(),
    elapsedMs: occurredAt,
    level,
    category,
    name: redactDiagnosticText(name),
    detailMode,
    data: redactDiagnosticData(data),
  }
  // JSON escapes line breaks inside texts, so the newline added here is the only one and marks the
  // end of the event.
  return `${JSON.stringify(event)}\n`
}

let shared: LocalDeviceDiagnostics | null = null

export function getLocalDeviceDiagnostics(): LocalDeviceDiagnostics {
  shared ??= new LocalDeviceDiagnostics()
  return shared
}

export function resetLocalDeviceDiagnosticsForTests() {
  // Stopping also clears the expiry timer, which would otherwise keep the discarded log at work.
  shared?.stopDetailedMode()
  shared = null
}
