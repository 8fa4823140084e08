// Gives all unit tests one folder for their temporary files, and removes it when they have ended.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export default function provideTemporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'garden-tests-'))
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
