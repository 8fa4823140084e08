/*
 * Pins down what redaction masks and what it lets through, for whole data objects and for single
 * texts. Object members are judged by name first, and only those with a harmless name by their
 * value.
 */
import { expect, test } from 'vitest'
import { redactDiagnosticData, redactDiagnosticText } from './redaction'

test('members that may name a device or hold a secret are masked, whatever they hold', () => {
  // Names match on any part: "mapping" contains "pin" and "macro" contains "mac", while
  // "byteLength" lacks the "s" of "bytes" and stays.
  const data = {
    mapping: 1,
    peripheralCount: 2,
    hardwareIdentityAvailable: true,
    bluetoothAddress: null,
    macro: {},
    bluetoothState: 'on',
    driverId: 'echo',
    byteLength: 3,
    list: [1, 2, 3],
    bytesOf: Uint8Array.of(1),
    raw: Uint8Array.of(1, 2),
    note: 'pin: 12',
  }
  expect(redactDiagnosticData(data)).toEqual({
    mapping: '[REDACTED]',
    peripheralCount: '[REDACTED]',
    hardwareIdentityAvailable: '[REDACTED]',
    bluetoothAddress: '[REDACTED]',
    macro: '[REDACTED]',
    bluetoothState: 'on',
    driverId: 'echo',
    byteLength: 3,
    list: '[array:3]',
    bytesOf: '[REDACTED]',
    raw: '[array:2]',
    note: 'pin=[REDACTED]',
  })
})

test('objects end at their own likeness and at the fifth level', () => {
  const loop: Record<string, unknown> = { a: 1 }
  loop.self = loop
  expect(redactDiagnosticData(loop)).toEqual({ a: 1, self: { cycle: '[REDACTED]' } })
  // The same object twice side by side is no cycle; only an object inside itself is.
  const twin = { a: 1 }
  expect(redactDiagnosticData({ left: twin, right: twin })).toEqual({ left: twin, right: twin })
  // The innermost object has five others around it, one level more than is kept.
  expect(redactDiagnosticData({ a: { a: { a: { a: { a: { a: 1 } } } } } })).toEqual({
    a: { a: { a: { a: { a: { nested: '[REDACTED]' } } } } },
  })
})

// The last text has 600 characters and is cut to 512 plus an ellipsis.
test.each([
  ['credential: x; D4:C1:38:F0:1B:2E', 'credential=[REDACTED]; [DEVICE_LOCATOR]'],
  ['12345678-1234-1234-1234-1234567890ab', '[DEVICE_LOCATOR]'],
  ['0123456789abcdef01234567', '[BINARY_DATA]'],
  ['Nina+roses@garden.example.com is taken', '[MAIL_ADDRESS] is taken'],
  ['word '.repeat(120), `${'word '.repeat(120).slice(0, 512)}…`],
])('"%s" is kept as "%s"', (text, kept) => {
  expect(redactDiagnosticText(text)).toBe(kept)
})
