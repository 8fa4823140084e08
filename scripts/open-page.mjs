// Opens an address in the user's browser. Where there is none, as in a container, nothing happens.

import { spawn } from 'node:child_process'

const openers = {
  darwin: ['open'],
  win32: ['cmd', '/c', 'start', '""'],
}

export function openPage(address) {
  const hasScreen = process.platform in openers || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
  if (!hasScreen || process.env.CI) return
  const [program, ...options] = openers[process.platform] ?? ['xdg-open']
  const opener = spawn(program, [...options, address], { stdio: 'ignore', detached: true })
  opener.on('error', () => {}).unref()
}
