/*
 * Tests the check of network credentials and the error text shown for a failed attempt.
 */
import { expect, test } from 'vitest'
import { validateWifiNetworkCredentials, wifiProvisioningErrorMessage } from './wifi-provisioning'

const nameLength = 'Wi-Fi 名称需为 1–32 个 UTF-8 字节'
const passwordLength = '密码需为 8–63 个 UTF-8 字节，开放网络可留空'

// Lengths count bytes: 园 takes three, so eleven make 33. A name's length is checked before its
// null characters, a password's after, and the name comes first.
test.each([
  ['Garden', '', null],
  ['Garden', '1234567', passwordLength],
  ['Garden', 'x'.repeat(64), passwordLength],
  ['', 'password', nameLength],
  ['园'.repeat(11), 'password', nameLength],
  [`${'x'.repeat(32)}\0`, 'password', nameLength],
  ['Gar\0den', 'short', 'Wi-Fi 名称不能包含空字符'],
  ['Garden', 'a\0', 'Wi-Fi 密码不能包含空字符'],
])('network %j with password %j: %s', (ssid, password, problem) => {
  expect(validateWifiNetworkCredentials({ ssid, password })).toBe(problem)
})

// Reason 0 adds nothing to the text.
test('a network reason follows the error text', () => {
  const text = '连接 Wi-Fi 超时，请检查热点和密码'
  expect(wifiProvisioningErrorMessage({ lastError: 'connectTimeout', networkReason: 0 })).toBe(text)
  expect(wifiProvisioningErrorMessage({ lastError: 'connectTimeout', networkReason: 15 })).toBe(
    `${text}（网络原因码 15）`,
  )
})
