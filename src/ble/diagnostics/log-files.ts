// The log's files in one folder, which may hold other files too. Each UTC day starts a file of its own.

import type { Files } from '../../platform/files'

export const DEVICE_DIAGNOSTIC_RETENTION_MS = 604_800_000
export const DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES = 10_485_760
const maximumFileBytes = 524_288
const lastCounter = 999

const logFileName = /^device-events-\d{4}-\d{2}-\d{2}-(\d{3})\.jsonl$/

/** Times are epoch milliseconds, sizes bytes. */
export type DiagnosticFileInfo = { path: string; size: number; lastModified: number }

export class DiagnosticLogFiles {
  readonly #directory: string
  readonly #files: Files
  readonly #now: () => number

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

  async append(line: string, occurredAt: number) {
    const path = await this.#writablePath(occurredAt, new TextEncoder().encode(line).length)
    if (await this.#files.exists(path)) await this.#files.append(path, line)
    else await this.#files.write(path, line)
  }

  /** Deletes what is too old or too much. A file that can't be deleted waits for the next time. */
  async prune() {
    const paths = diagnosticFilesToPrune(await this.list(), this.#now())
    await Promise.allSettled(paths.map((path) => this.#files.remove(path)))
  }

  async clear() {
    const infos = await this.list()
    await Promise.all(infos.map(({ path }) => this.#files.remove(path)))
  }

  async #infoOf(name: string): Promise<DiagnosticFileInfo | null> {
    const path = `${this.#directory}/${name}`
    try {
      const { bytes, modifiedAt } = await this.#files.stat(path)
      return { path, size: bytes, lastModified: modifiedAt ?? this.#now() }
    } catch {
      return null
    }
  }

  async #writablePath(occurredAt: number, lineBytes: number) {
    const prefix = `device-events-${new Date(occurredAt).toISOString().slice(0, 10)}-`
    const pathOf = (counter: number) =>
      `${this.#directory}/${prefix}${String(counter).padStart(3, '0')}.jsonl`

    const counters = (await this.#files.list(this.#directory))
      .filter((name) => name.startsWith(prefix))
      .map((name) => logFileName.exec(name)?.[1])
      .filter((counter) => counter !== undefined)
    if (counters.length === 0) return pathOf(0)

    const last = Math.max(...counters.map(Number))
    const { bytes } = await this.#files.stat(pathOf(last))
    return pathOf(bytes + lineBytes <= maximumFileBytes ? last : Math.min(last + 1, lastCounter))
  }
}

/** Everything older than the retention, then the oldest files until the rest fits. */
export function diagnosticFilesToPrune(
  files: readonly DiagnosticFileInfo[],
  now = Date.now(),
  retentionMs = DEVICE_DIAGNOSTIC_RETENTION_MS,
  maximumBytes = DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES,
): string[] {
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

export const oldestFirst = (files: readonly DiagnosticFileInfo[]) =>
  [...files].sort((first, second) => first.lastModified - second.lastModified)
