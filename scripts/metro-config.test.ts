import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'

test('a build for another backend takes no cached code', () => {
  const cacheFor = (url: string) =>
    execFileSync('node', ['-p', "require('./metro.config').cacheVersion"], {
      env: { ...process.env, EXPO_PUBLIC_SUPABASE_URL: url },
      encoding: 'utf8',
    })
  expect(cacheFor('https://one.example')).not.toBe(cacheFor('https://two.example'))
})
