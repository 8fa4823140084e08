import { readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { seeded, seedWorld } from '../../dev/cloud/seed'
import { startLocalBackend } from '../../dev/cloud/server'
import { secureStorage } from '../platform/secure-storage'
// Loaded ahead, so that the test has its time for the example.
import '.'

test('the example in the README turns on a light', async () => {
  const backend = await startLocalBackend({ seed: seedWorld })
  onTestFinished(backend.stop)
  onTestFinished(() => secureStorage.removeItem('garden.session'))

  const here = dirname(fileURLToPath(import.meta.url))
  const [, example = ''] = /```ts\n(.+?)```/s.exec(readFileSync(join(here, 'README.md'), 'utf8')) ?? []
  const file = join(tmpdir(), 'garden-core-example.ts')
  writeFileSync(
    file,
    example.replaceAll("from '../", `from '${dirname(here)}/`).replace('http://127.0.0.1:54321', backend.url),
  )
  await import(file)

  const strip = backend.world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[0])
  expect(strip?.state).toMatchObject({ on: true })
})
