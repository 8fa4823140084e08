// The log's files in one folder, which may hold other files too. Each UTC day starts a file of its own.

import { trueNow } from '../../platform/clock'
import type { Files } from '../../platform/files'

export const DEVICE_DIAGNOSTIC_RETENTION_MS = 604_800_000
export const DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES = 10_485_760
/**
 * 512 KiB, so 20 full files fit into the total.
 */
const maximumFileBytes = 524_288
/**
 * The file name has three digits for it. Once it is reached, the day's last file grows beyond
 * `maximumFileBytes`.
 */
const lastCounter = 999

/**
 * Files with other names are neither counted nor deleted.
 */
const logFileName = /^device-events-\d{4}-\d{2}-\d{2}-(\d{3})\.jsonl$/

/** Times are epoch milliseconds, sizes bytes. */
export type DiagnosticFileInfo = { path: string; size: number; lastModified: number }

/**
 * `append` puts nothing between two texts, so a line break has to be part of `text`.
 */
export type DiagnosticLine = { text: string; occurredAt: number }

type DayFile = { day: string; counter: number; bytes: number }

export class DiagnosticLogFiles {
  readonly #directory: string
  readonly #files: Files
  readonly #now: () => number
  /** Known without asking the phone, for as long as nothing is deleted or fails. */
  #current: DayFile | null = null

  constructor(directory: string, files: Files, now: () => number) {
    this.#directory = directory
    this.#files = files
    this.#now = now
  }

  async makeFolder() {
    if (!(await this.#files.exists(this.#directory))) await this.#files.makeFolder(this.#directory)
  }

  async list(): Promise<DiagnosticFileInfo[]> {
    const names = (await this.#files.list(this.#directory)).filter((name) => logFileName.test(name))
    const infos = await Promise.all(names.map((name) => this.#infoOf(name)))
    return infos.filter((info) => info !== null)
  }

  /** Writes the lines in order, those for one file together. */
  async append(lines: readonly DiagnosticLine[]) {
    let text = ''
    for (const line of lines) {
      // Bytes, not characters: an "é" takes two.
      const lineBytes = new TextEncoder().encode(line.text).length
      const file = await this.#fileFor(line.occurredAt, lineBytes)
      // `#fileFor` gives back the same object while the file stays the same. Another one means a
      // different day, a full file or none known yet. Text gathered so far belongs to the old
      // file, so it is written before `#current` moves on.
      if (file !== this.#current) {
        await this.#write(text)
        text = ''
        this.#current = file
      }
      // Counted before it is written, so that the check for the next line includes the text still
      // waiting.
      file.bytes += lineBytes
      text += line.text
    }
    await this.#write(text)
  }

  /** Deletes what is too old or too much. A file that can't be deleted waits for the next time. */
  async prune() {
    const paths = diagnosticFilesToPrune(await this.list(), this.#now())
    // The current file may be among them, so the next `append` looks into the folder again.
    if (paths.length > 0) this.#current = null
    await Promise.allSettled(paths.map((path) => this.#files.remove(path)))
  }

  /**
   * Unlike `prune`, this fails if a file can't be deleted.
   */
  async clear() {
    this.#current = null
    const infos = await this.list()
    await Promise.all(infos.map(({ path }) => this.#files.remove(path)))
  }

  async #infoOf(name: string): Promise<DiagnosticFileInfo | null> {
    const path = `${this.#directory}/${name}`
    try {
      const { bytes, modifiedAt } = await this.#files.stat(path)
      // A file without a time counts as changed just now, so its age never gets it deleted.
      return { path, size: bytes, lastModified: modifiedAt ?? this.#now() }
    } catch {
      return null
    }
  }

  async #write(text: string) {
    if (!this.#current || !text) return
    try {
      await this.#files.append(this.#pathOf(this.#current), text)
    } catch (failure) {
      // How much was written is unknown, so the next `append` asks the phone for the size.
      this.#current = null
      throw failure
    }
  }

  async #fileFor(occurredAt: number, lineBytes: number): Promise<DayFile> {
    const day = new Date(occurredAt).toISOString().slice(0, 10)
    const last = this.#current?.day === day ? this.#current : await this.#lastOf(day)
    if (!last) return { day, counter: 0, bytes: 0 }
    // With 524,000 bytes there, a line of 288 still fits and one of 289 starts the next file. A
    // line is never split, so one that is larger than a whole file still goes into a single file.
    const isFull = last.bytes + lineBytes > maximumFileBytes
    return isFull && last.counter < lastCounter ? { day, counter: last.counter + 1, bytes: 0 } : last
  }

  async #lastOf(day: string): Promise<DayFile | null> {
    const counters = (await this.#files.list(this.#directory))
      .filter((name) => name.startsWith(`device-events-${day}-`))
      .map((name) => logFileName.exec(name)?.[1])
      .filter((counter) => counter !== undefined)
    // `Math.max` of nothing would be -Infinity.
    if (counters.length === 0) return null

    const counter = Math.max(...counters.map(Number))
    const { bytes } = await this.#files.stat(this.#pathOf({ day, counter }))
    return { day, counter, bytes }
  }

  #pathOf({ day, counter }: Pick<DayFile, 'day' | 'counter'>) {
    return `${this.#directory}/device-events-${day}-${String(counter).padStart(3, '0')}.jsonl`
  }
}

/** Everything older than the retention, then the oldest files until the rest fits. */
export function diagnosticFilesToPrune(
  files: readonly DiagnosticFileInfo[],
  now = trueNow(),
  retentionMs = DEVICE_DIAGNOSTIC_RETENTION_MS,
  maximumBytes = DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES,
): string[] {
  // Shrinks with each file selected, so the filter has to go from the oldest to the newest. With a
  // limit of 10 and sizes of 6, 5 and 4, all recent, 15 is too much and the 6 goes; the other 9
  // fit and stay.
  let totalBytes = totalSize(files)
  return oldestFirst(files)
    .filter(({ size, lastModified }) => {
      const isSelected = lastModified < now - retentionMs || totalBytes > maximumBytes
      if (isSelected) totalBytes -= size
      return isSelected
    })
    .map(({ path }) => path)
}

export const totalSize = (files: readonly DiagnosticFileInfo[]) =>
  files.reduce((total, { size }) => total + size, 0)

/**
 * Sorts a copy, as `sort` would reorder the caller's array.
 */
export const oldestFirst = (files: readonly DiagnosticFileInfo[]) =>
  [...files].sort((first, second) => first.lastModified - second.lastModified)
