// Starts programs of the project on its own Node.js, whichever Node.js started the script.

import { spawn } from 'node:child_process'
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

/** Runs the command quietly and shows its output, with its name and time, when it ends. */
export async function run(name, command, environment = {}) {
  const startedAt = Date.now()
  const child = start(command, { env: environment, stdio: ['ignore', 'pipe', 'pipe'] })
  const output = []
  child.stdout.on('data', (chunk) => output.push(chunk))
  child.stderr.on('data', (chunk) => output.push(chunk))
  const exitCode = await new Promise((resolve) => child.on('close', resolve))

  const seconds = ((Date.now() - startedAt) / 1000).toFixed(1)
  console.log(`\n── ${name}: ${exitCode === 0 ? 'passed' : 'FAILED'} (${seconds} s)`)
  process.stdout.write(Buffer.concat(output))
  if (exitCode !== 0) throw new Error(`"${name}" failed. To run it alone: npx ${command}`)
}

/** Runs a command of Expo's that asks no questions and needs no network. */
export const runExpo = (name, command) =>
  run(name, `expo ${command}`, { CI: '1', EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' })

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
