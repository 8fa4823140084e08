// Says when all files of SQLite's folder can be opened. Only workers may open files the way that SQLite does.

import { wait } from '../wait'

type LockableFile = { createSyncAccessHandle(): Promise<{ close(): void }> }

async function untilFree() {
  const storage = await navigator.storage.getDirectory()
  const folder = await storage.getDirectoryHandle('expo-sqlite', { create: true })
  for await (const file of folder.values()) await openOnce(file as unknown as LockableFile)
}

async function openOnce(file: LockableFile) {
  try {
    const opened = await file.createSyncAccessHandle()
    opened.close()
  } catch (failure) {
    if (!(failure instanceof DOMException && failure.name === 'NoModificationAllowedError')) throw failure
    await wait(20)
    await openOnce(file)
  }
}

// Whatever else is wrong, SQLite will tell.
untilFree()
  .catch(() => {})
  .then(() => postMessage('free'))
