/*
 * Checks the pure helpers that turn an update's state into a share, a sector number and an error
 * text, mostly at their edges: too many bytes, no total, no sectors and unknown codes.
 */
import { beforeAll, expect, test } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import { currentSector, firmwareErrorText, sentShare } from './firmware-progress'

beforeAll(() => initI18nForTests())

test('progress stays within its bounds', () => {
  const phase = 'transferring'
  expect(sentShare({ phase, bytesSent: 300, totalBytes: 200 })).toBe(1)
  expect(sentShare({ phase, bytesSent: 300, totalBytes: 0 })).toBe(0)
  expect(sentShare({ phase: 'connecting', bytesSent: 100, totalBytes: 200 })).toBe(0)
  // The index counts from 0, so 4 would be shown as 5 of 4; it is cut to the sector count.
  expect(currentSector({ sectorIndex: 4, sectorCount: 4 })).toBe(4)
  expect(currentSector({ sectorIndex: 0, sectorCount: 0 })).toBeNull()
})

test('a code without a text of its own is an internal error', () => {
  expect(firmwareErrorText('ota_file_empty')).toBe('light.ota.error.ota_file_empty')
  for (const code of ['ota_task_mismatch', 'guest_read_only', '', null]) {
    expect(firmwareErrorText(code)).toBe('light.ota.error.ota_internal_error')
  }
})
