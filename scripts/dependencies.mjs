// Installs the npm packages when they are missing or the lock file has changed. Runs on any Node.js from 20 on.

import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

export const projectFolder = fileURLToPath(new URL('..', import.meta.url))

const lockFile = `${projectFolder}package-lock.json`
const stampFile = `${projectFolder}node_modules/.installed-lock`

export function installDependencies() {
  const lock = createHash('sha256').update(readFileSync(lockFile)).digest('hex')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === lock) return

  console.log('Installing the npm packages…')
  try {
    execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
      cwd: projectFolder,
      stdio: 'inherit',
      shell: process.platform === 'win32',
    })
  } catch {
    throw new Error('npm could not install the packages. Read its message above, then run the command again.')
  }
  writeFileSync(stampFile, lock)
}
