/*
 * Counts the reads of the underlying store with a spy, to show when rememberSecrets answers from
 * memory and when it has to ask again.
 */
import { expect, test, vi } from 'vitest'
import { createKeyValueStorage } from './key-value.node'
import { rememberSecrets } from './remembered-secrets'

function rememberedStore() {
  const store = createKeyValueStorage(new Map([['pin', '1234']]))
  const read = vi.spyOn(store, 'getItem')
  return { store, read, secrets: rememberSecrets(store) }
}

test('a secret is read from the store once', async () => {
  const { secrets, read } = rememberedStore()
  // The second call comes before the first has settled and gets the same promise, so one read
  // serves both.
  expect(await Promise.all([secrets.getItem('pin'), secrets.getItem('pin')])).toEqual(['1234', '1234'])
  await secrets.setItem('pin', '5678')
  expect(await secrets.getItem('pin')).toBe('5678')
  await secrets.removeItem('pin')
  expect(await secrets.getItem('pin')).toBeNull()
  // A successful write or removal leaves its own result in memory, null included, so the later
  // reads never reach the store.
  expect(read).toHaveBeenCalledOnce()
})

test('what a failed read or write leaves is asked from the store again', async () => {
  const { store, read, secrets } = rememberedStore()
  read.mockRejectedValueOnce(new Error('locked'))
  await expect(secrets.getItem('pin')).rejects.toThrow('locked')
  expect(await secrets.getItem('pin')).toBe('1234')

  vi.spyOn(store, 'setItem').mockRejectedValueOnce(new Error('full'))
  await expect(secrets.setItem('pin', '5678')).rejects.toThrow('full')
  // The old value was forgotten before the write began, so this reads the store, which still holds
  // 1234.
  expect(await secrets.getItem('pin')).toBe('1234')
})
