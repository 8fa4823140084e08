import type { untilDatabaseFilesAreFree as Contract } from './database-files'

const patienceMs = 10_000

/** SQLite takes them with the first opening, and keeps them. */
let areOurs = false

/**
 * After a reload, the page before may still hold the files, for up to two seconds. SQLite opened meanwhile wouldn't
 * work any more, not even later.
 */
export const untilDatabaseFilesAreFree: typeof Contract = async () => {
  if (!areOurs) await askWorker()
  areOurs = true
}

const askWorker = () =>
  new Promise<void>((resolve, reject) => {
    const worker = new Worker(new URL('./database-files.worker', window.location.href))
    const timer = setTimeout(() => end(reject), patienceMs)

    function end(settle: (failure: Error) => void) {
      clearTimeout(timer)
      worker.terminate()
      settle(new Error('database_files_in_use'))
    }
    worker.onmessage = () => end(() => resolve())
    // Its code couldn't be loaded, so SQLite's couldn't be either.
    worker.onerror = () => end(reject)
  })
