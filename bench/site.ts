/*
 * Starts the web server script as a child process and reads its output until an address appears;
 * the caller has to kill the process.
 */
import { type ChildProcess, spawn } from 'node:child_process'

/** Serves a build as a host would. */
export async function serveBuild(folder = 'dist/web'): Promise<{ address: string; server: ChildProcess }> {
  const server = spawn(process.execPath, ['scripts/serve-web.mjs', folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  for await (const chunk of server.stdout) {
    const address = /http:\/\/\S+/.exec(String(chunk))?.[0]
    if (address) return { address, server }
  }
  throw new Error(`There is no build in ${folder}`)
}
