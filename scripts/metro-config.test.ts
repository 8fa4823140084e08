import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'

/** The address that gets into the code, and which cached code will do. */
function configured(settings: Record<string, string>) {
  const script = `const { cacheVersion } = require('./metro.config')
    JSON.stringify({ address: process.env.EXPO_PUBLIC_SUPABASE_URL, cacheVersion })`
  const env = { ...process.env, ...settings }
  return JSON.parse(execFileSync('node', ['-p', script], { env, encoding: 'utf8' }))
}

test('a build for another backend, whichever setting names it, takes no cached code', () => {
  const one = configured({ SUPABASE_URL: 'https://one.example' })
  const two = configured({
    SUPABASE_URL: 'https://one.example',
    EXPO_PUBLIC_SUPABASE_URL: 'https://two.example',
  })
  expect([one.address, two.address]).toEqual(['https://one.example', 'https://two.example'])
  expect(one.cacheVersion).not.toBe(two.cacheVersion)
  // On a busy machine loading Metro's configuration takes its while.
}, 60_000)
