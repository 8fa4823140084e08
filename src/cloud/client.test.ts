/*
 * Loads the cloud module under stubbed public settings and checks what it offers with and without
 * a backend. The shared client lives in module state, so the module registry is reset before each
 * test, and `builtWith` sets the environment before it imports.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'

// The first time takes seconds on a busy machine.
beforeAll(() => import('./index'), 30_000)
beforeEach(() => vi.resetModules())
afterEach(() => vi.unstubAllEnvs())

async function builtWith(url: string, publishableKey: string) {
  vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', url)
  vi.stubEnv('EXPO_PUBLIC_SUPABASE_PUBLISHABLE_KEY', publishableKey)
  return import('./index')
}

test('a build without a backend runs with the cloud switched off', async () => {
  // An address made of blanks counts as none, even beside a key.
  const cloud = await builtWith('  ', 'key')
  expect(cloud.isSupabaseConfigured).toBe(false)
  expect(cloud.getCorvaneClient).toThrow('Supabase public configuration is missing')
  expect(await cloud.warmUpSupabaseNetwork()).toBe(false)
})

test('a build with a backend has one client, which nobody can change', async () => {
  const cloud = await builtWith(' http://127.0.0.1:9 ', ' key ')
  const client = cloud.getCorvaneClient()
  expect(cloud.getCorvaneClient()).toBe(client)
  expect(Object.isFrozen(client)).toBe(true)
})

test('a transport that can control no lights says so for each command', async () => {
  const cloud = await builtWith('http://127.0.0.1:9', 'key')
  const backend = cloud.getSupabaseClient()
  const { light, ...lightless } = cloud.createSupabaseTransport(backend)
  await expect(cloud.createCorvaneClient(lightless).light.setPower()).rejects.toMatchObject({
    code: 'runtime_unavailable',
    message: '云端灯带控制不可用',
    retryable: false,
  })
})
