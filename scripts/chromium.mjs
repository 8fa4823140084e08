// Finds the Chromium that browser tests drive, or Chrome in its place.

import { execFileSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const { env } = process

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

// Where Macs and Windows keep it, which isn't on PATH.
const places = [
  ...['/Applications', join(env.HOME ?? '', 'Applications')].flatMap((folder) =>
    ['Google Chrome', 'Chromium'].map((name) => join(folder, `${name}.app/Contents/MacOS`, name)),
  ),
  ...[env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].flatMap((folder) =>
    folder ? ['Google/Chrome', 'Chromium'].map((name) => join(folder, name, 'Application/chrome.exe')) : [],
  ),
]

/**
 * A set CHROMIUM_PATH wins and is returned as it stands, without a look at whether it can be run.
 * Otherwise the folders on PATH come before the fixed places, and null says that nothing was
 * found.
 */
export function findChromium() {
  if (env.CHROMIUM_PATH) return env.CHROMIUM_PATH
  const folders = (env.PATH ?? '').split(delimiter)
  // The name counts for more than the folder: chromium in the last folder of PATH is taken before
  // google-chrome in the first.
  const onPath = names.flatMap((name) => folders.map((folder) => join(folder, name)))
  return [...onPath, ...places].find(isExecutable) ?? null
}

/** Gives the path of Chromium, installed from Debian's packages where that is possible. */
export function provideChromium() {
  const found = findChromium()
  if (found) return found

  // Windows has no getuid, so the comparison with 0 fails there too and the error is thrown.
  if (process.getuid?.() !== 0 || !isExecutable('/usr/bin/apt-get')) {
    throw new Error(
      'The browser tests need Chromium or Chrome. Install it (on Debian: sudo apt-get install chromium) or set CHROMIUM_PATH to its program.',
    )
  }
  console.log('Installing Chromium for the browser tests…')
  // No input is passed on, so apt must not ask anything. Its normal output is dropped, while its
  // errors still reach the terminal.
  const options = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...env, DEBIAN_FRONTEND: 'noninteractive' },
  }
  execFileSync('apt-get', ['update', '-qq'], options)
  execFileSync('apt-get', ['install', '-y', '-qq', 'chromium'], options)
  const installed = findChromium()
  if (!installed)
    throw new Error('Chromium was installed but is not on PATH. Set CHROMIUM_PATH to its program.')
  return installed
}

/**
 * accessSync throws for a missing file as well as for one that may not be run, and both count as
 * false.
 */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
