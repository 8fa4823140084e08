/*
 * Runs the example of the README as a program of its own against a local backend, then checks both
 * its output and the light it switched.
 */
import { exec } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { seeded, seedWorld } from '../../dev/cloud/seed'
import { startLocalBackend } from '../../dev/cloud/server'

test('the example in the README turns on a light, run as the README says', async () => {
  const backend = await startLocalBackend({ seed: seedWorld })
  onTestFinished(backend.stop)

  const readme = readFileSync('src/garden-core/README.md', 'utf8')
  // The s flag lets the match cross lines, and the lazy group ends at the first closing fence.
  const [, example = ''] = /```ts\n(.+?)```/s.exec(readme) ?? []
  const [, command = ''] = /^ {4}npx (.+)$/m.exec(readme) ?? []
  const file = join(tmpdir(), 'garden-core-example.ts')
  // From the temporary folder a relative import would miss the sources, so it is made absolute.
  // Each replace changes the first occurrence only.
  writeFileSync(
    file,
    example.replace("'../src/", `'${process.cwd()}/src/`).replace('http://127.0.0.1:54321', backend.url),
  )
  const { stdout } = await promisify(exec)(command.replace('dev/host.ts', file), {
    // Where tsx finds what it compiled before.
    env: { ...process.env, TMPDIR: undefined },
  })

  expect(stdout).toBe('reported\n')
  const strip = backend.world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[0])
  expect(strip?.state).toMatchObject({ on: true })
}, 60_000)
