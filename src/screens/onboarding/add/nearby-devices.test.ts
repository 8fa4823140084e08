/*
 * Checks the pure rules behind the nearby list: what a search finds, when a device counts as added
 * and what closing the sheet does at each stage. The cases call the functions directly with small
 * hand-made peripherals, without a store or Bluetooth.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ScannedPeripheral } from '../../../ble'
import { initI18nForTests } from '../../../i18n'
import { tidroBleDriver } from '../../../irrigation'
import { addDeviceSheetCloseAction, matchingDevices, nearbyDevicePresentation } from './nearby-devices'

// Titles and searches go through the translations, so English must be set up before the cases run.
beforeAll(() => initI18nForTests('en'))

/**
 * Fills in only the fields that the search and the presentation read; the cast hides the rest,
 * such as rssi and each match's driver.
 */
const peripheral = (fields: Partial<ScannedPeripheral>, ...modelHints: string[]) =>
  ({
    name: null,
    localName: null,
    hardwareMac: null,
    matches: modelHints.map((modelHint) => ({ modelHint })),
    ...fields,
  }) as unknown as ScannedPeripheral

/**
 * Has no preferred driver and so counts as a light strip. Its title is the translated one, which
 * the search for 'orvo-ble strip' finds.
 */
const strip = peripheral({ name: 'ORVO' }, 'RGBW-10')
const controller = peripheral({ localName: 'RQ164TN-4F2A', preferredDriverId: tidroBleDriver.id }, 'RQ164TN')

// Blanks alone keep the whole list. 'null' finds nothing because missing names join the searched
// text as '' and not as the word.
test.each([
  { search: '  ', found: [strip, controller] },
  { search: ' rgbw', found: [strip] },
  { search: '4f2a', found: [controller] },
  { search: 'orvo-ble strip', found: [strip] },
  { search: 'null', found: [] },
])('the search for $search', ({ search, found }) => {
  expect(matchingDevices([strip, controller], search)).toEqual(found)
})

test('an address that differs only in case and blanks is the same device', () => {
  const device = { irrigation: true, model: 'RQ164TN', irrigationDisplayName: ' ' }
  // The display name is a single blank, so the title falls back to the model.
  const show = (hardwareMac: string | null, ...accountHardwareIds: string[]) =>
    nearbyDevicePresentation({ ...device, hardwareMac, accountHardwareIds })
  expect(show('aa:bb', ' AA:BB ')).toEqual({ title: 'RQ164TN', metadataLabel: 'RQ164TN', added: true })
  expect(show('aa:bb', 'AA:BC').added).toBe(false)
  // A null address isn't added, even when the account's list holds an empty id.
  expect(show(null, '').added).toBe(false)
})

// The first row shows that wifiBusy doesn't matter at details; the third, that adding blocks by
// itself.
test.each([
  { stage: 'details', adding: false, wifiBusy: true, action: 'cancel-add' },
  { stage: 'cloud-confirm', adding: false, wifiBusy: false, action: 'cancel-add' },
  { stage: 'cloud-confirm', adding: true, wifiBusy: false, action: 'blocked' },
  { stage: 'wifi', adding: false, wifiBusy: true, action: 'blocked' },
  { stage: 'wifi', adding: false, wifiBusy: false, action: 'continue-saved-device' },
  { stage: 'connecting', adding: false, wifiBusy: false, action: 'continue-saved-device' },
] as const)('closing at $stage, adding $adding, Wi-Fi busy $wifiBusy: $action', ({ action, ...sheet }) => {
  expect(addDeviceSheetCloseAction(sheet)).toBe(action)
})
