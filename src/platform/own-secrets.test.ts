/*
 * Checks that secrets in a keychain belong to one installation of the app. The keychain outlives
 * each simulated installation, while the ordinary storage starts anew with it, and a mark kept
 * there tells them apart.
 */
import { expect, test, vi } from 'vitest'
import { createKeyValueStorage } from './key-value.node'
import { createInstallationMark, keepOwnSecrets } from './own-secrets'

function startPhone(keychain = new Map<string, string>()) {
  let installations = 0
  return {
    keychain,
    install(entries = new Map<string, string>()) {
      const storage = { ...createKeyValueStorage(entries), getAllKeys: async () => [...entries.keys()] }
      const newId = () => `installation-${++installations}`
      // Builds everything again over the same two stores, as a restart of the app does.
      const start = () =>
        keepOwnSecrets(createKeyValueStorage(keychain), createInstallationMark(storage, newId))
      return { storage, start }
    },
  }
}

test('a new installation finds no secret of the one before', async () => {
  const { keychain, install } = startPhone()
  const first = install()
  await first.start().setItem('session', 'Nina')
  await first.start().setItem('pin', '1234')
  expect(await first.start().getItem('session')).toBe('Nina')

  const second = install().start()
  expect(await second.getItem('session')).toBeNull()
  await second.setItem('pin', '5678')
  expect(await second.getItem('pin')).toBe('5678')
  // The old session is gone from the keychain itself, not just hidden from the new installation.
  expect([...keychain.keys()]).toEqual(['pin'])
})

test('whoever was signed in before secrets were marked stays so', async () => {
  const { install } = startPhone(new Map([['session', 'Nina']]))
  // Storage that holds entries but no mark counts as an update, so its session is kept; the empty
  // storage further down counts as new.
  const updated = install(new Map([['last account', 'Nina']]))
  expect(await updated.start().getItem('session')).toBe('Nina')
  await updated.start().setItem('pin', '1234')
  expect(await updated.start().getItem('pin')).toBe('1234')
  expect(await install().start().getItem('session')).toBeNull()
})

test('no secret is lost because the mark could not be read for a moment', async () => {
  const { storage, start } = startPhone().install()
  await start().setItem('session', 'Nina')
  const secrets = start()
  // Fails a single read. The same object must try again afterwards, neither remembering the
  // failure nor taking it for a missing mark.
  vi.spyOn(storage, 'getItem').mockRejectedValueOnce(new Error('locked'))
  await expect(secrets.getItem('session')).rejects.toThrow('locked')
  expect(await secrets.getItem('session')).toBe('Nina')
})
