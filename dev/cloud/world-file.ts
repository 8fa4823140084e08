// Keeps the world across restarts.

import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { World } from './world'

export function openWorld(file: string | null, fresh: World): World {
  if (file === null || !existsSync(file)) return fresh
  const stored: World = JSON.parse(readFileSync(file, 'utf8'))
  return stored.version === fresh.version ? stored : fresh
}

/** Gives the function that stores the world where it has changed. The file is whole at any moment. */
export function createWorldWriter(file: string, world: World) {
  mkdirSync(dirname(file), { recursive: true })
  let stored = ''
  return () => {
    const text = JSON.stringify(world)
    if (text === stored) return
    writeFileSync(`${file}.new`, text, { mode: 0o600 })
    renameSync(`${file}.new`, file)
    stored = text
  }
}
