// Starts programs of the project on its own Node.js, whichever Node.js started the script.

import { spawn } from 'node:child_process'
import { createServer } from 'node:net'
import { delimiter } from 'node:path'
import { projectFolder } from './dependencies.mjs'

const path = [`${projectFolder}node_modules/.bin`, process.env.PATH].join(delimiter)

export function start(command, options = {}) {
  return spawn(command, {
    cwd: projectFolder,
    shell: true,
    ...options,
    env: { ...process.env, ...options.env, PATH: path },
  })
}

/** Runs the command quietly: one line tells how it went. Only a failure shows its output, also one that was made good. */
export async function run(name, command, { env = {}, alone = `npx ${command}` } = {}) {
  const startedAt = Date.now()
  const plain = { NO_COLOR: '1', FORCE_COLOR: undefined }
  const child = start(command, { env: { ...plain, ...env }, stdio: ['ignore', 'pipe', 'pipe'] })
  const chunks = []
  child.stdout.on('data', (chunk) => chunks.push(chunk))
  child.stderr.on('data', (chunk) => chunks.push(chunk))
  const exitCode = await new Promise((resolve) => child.on('close', resolve))

  const output = withoutChatter(Buffer.concat(chunks).toString())
  const seconds = ((Date.now() - startedAt) / 1000).toFixed(1)
  if (exitCode === 0) {
    console.log(`── ${name}: passed (${seconds} s)${testCounts(output)}`)
    if (/^ *\d+ flaky$/m.test(output)) console.log(`\n── ${name}: PASSED ONLY THE SECOND TIME\n${output}`)
    return
  }
  console.log(`\n── ${name}: FAILED (${seconds} s)\n${output}`)
  throw new Error(`"${name}" failed. To run it alone: ${alone}`)
}

/** Expo takes `src/app` for the folder of its router, which isn't used here. Playwright asks for colours all the same. */
const withoutChatter = (output) =>
  output.replace(/^(.*Expo Router\.|React Compiler enabled|.*'NO_COLOR' env.*|.*--trace-warnings.*)\n/gm, '')

const testCounts = (output) =>
  (output.match(/^.*\b\d+ passed\b.*$/gm) ?? []).map((line) => `\n   ${line.trim()}`).join('')

/** Runs a command of Expo's that asks no questions and needs no network. */
export const runExpo = (name, command, env = {}) =>
  run(name, `expo ${command}`, { env: { CI: '1', EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', ...env } })

/** Some systems let two programs share a port on different addresses, so it tries the address that will be used. */
export async function expectFree(variable, port, host) {
  const server = createServer()
  await new Promise((resolve, reject) => {
    server.once('error', reject).listen({ port, host }, resolve)
  }).catch(() => {
    throw new Error(
      `Port ${port} is in use. End the program that uses it, or set ${variable} to another port.`,
    )
  })
  await new Promise((resolve) => server.close(resolve))
}

/** Waits for all, then fails with every message. */
export async function all(works) {
  const failures = (await Promise.allSettled(works)).filter((result) => result.status === 'rejected')
  if (failures.length > 0) throw new Error(failures.map((failure) => failure.reason.message).join('\n'))
}

/** Ends the process with a plain sentence instead of a stack trace. */
export async function main(work) {
  try {
    await work()
  } catch (error) {
    console.error(`\n${error.message}`)
    process.exitCode = 1
  }
}
