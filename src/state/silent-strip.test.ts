/*
 * Checks which failures count as a strip's silence and which sentence the user then gets. The
 * receipts first become errors through receiptFailure, while the last test hands bare errors to
 * stripFailure.
 */
import { beforeAll, expect, test } from 'vitest'
import type { CommandReceipt } from '../device-control'
import { initI18nForTests } from '../i18n'
import { receiptFailure } from './receipt-failure'
import { silentStrip, stripFailure } from './silent-strip'

beforeAll(() => initI18nForTests('en'))

const unfound = { message: "“Shed” wasn't found nearby. Check its power and go closer." }
const silence = { message: "“Shed” didn't respond. Check its power and connection, then try again." }

// Code and text are both searched, and a part of either is enough: ble_command_ambiguous alone is
// no silence, but "ble_connection_timeout" beside it contains "timeout". With ble_device_taken
// neither matches, so the result is null.
test.each<Pick<CommandReceipt, 'errorCode' | 'errorMessage'> & { said: typeof silence | null }>([
  { errorCode: 'connector_offline', errorMessage: '云端命令执行失败', said: silence },
  { errorCode: 'ble_command_ambiguous', errorMessage: 'ble_connection_timeout', said: silence },
  { errorCode: 'control_route_unavailable', errorMessage: 'ble_device_not_found', said: unfound },
  { errorCode: 'ble_command_ambiguous', errorMessage: 'orvoble_response_timeout:7:4', said: silence },
  { errorCode: 'control_route_unavailable', errorMessage: 'ble_device_taken', said: null },
  { errorCode: 'control_route_unavailable', errorMessage: 'ble_powered_off', said: null },
  { errorCode: 'internal_error', errorMessage: 'The service has failed', said: null },
  { errorCode: 'runtime_unavailable', errorMessage: '网络或服务暂时不可用', said: null },
])('$errorCode, $errorMessage', ({ said, ...receipt }) => {
  expect(silentStrip(receiptFailure({ status: 'failed', ...receipt }, 'untold'), 'Shed')).toEqual(said)
})

test('of another failure only the names are told that there are', () => {
  // The sentence already names the strip, so "Pond" is dropped.
  expect(stripFailure(new Error('connector_offline'), 'Shed', 'Pond')).toEqual(silence)
  expect(stripFailure(new Error('boom'), 'Shed', 'Pond')).toEqual({ about: 'Pond', aboutDevice: 'Shed' })
  // Without a name silence isn't even looked for; both fields are undefined, which toEqual takes
  // as absent.
  expect(stripFailure(new Error('connector_offline'))).toEqual({})
  expect(stripFailure(new Error('boom'), undefined, 'Pond')).toEqual({ about: 'Pond' })
})
