// Installs the npm packages when they are missing or older than the lock file. Runs on any Node.js, to refuse old ones.

import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

export const projectFolder = fileURLToPath(new URL('..', import.meta.url))

const lockFile = `${projectFolder}package-lock.json`
const stampFile = `${projectFolder}node_modules/.installed-lock`

export function installDependencies() {
  const node = systemNodeVersion()
  if (node) refuseOldNode(node)

  const lock = createHash('sha256').update(readFileSync(lockFile)).digest('hex')
  if (isInstalled(lock, node)) return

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
  writeFileSync(stampFile, `${lock} ${node ?? process.versions.node}`)
}

/** npm leaves out what doesn't fit the Node.js that it runs on, so with another one packages may be missing. */
function isInstalled(lock, node) {
  if (!existsSync(stampFile)) return false
  const [installedLock, installedOn] = readFileSync(stampFile, 'utf8').split(' ')
  return installedLock === lock && (!node || installedOn === node)
}

/**
 * The Node.js on which npm runs. npm starts scripts on the project's own one as soon as that is installed; null when
 * npm itself runs on that.
 */
function systemNodeVersion() {
  const own = process.execPath.includes('node_modules') ? process.versions.node : null
  const ofNpm = /node\/v(\S+)/.exec(process.env.npm_config_user_agent || '')?.[1] ?? process.versions.node
  return ofNpm === own ? null : ofNpm
}

function refuseOldNode(version) {
  const [major, minor] = version.split('.').map(Number)
  const isNewEnough = major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22
  if (isNewEnough) return
  throw new Error(`This is Node.js ${version}. The project needs 20.19 or newer, or 22.12 or newer.`)
}
