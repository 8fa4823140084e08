/*
 * Reads back what the traffic logger writes and checks its form, its silence by default, the
 * masking of credentials and the limits on nesting. `log` sends one event through a logger that is
 * switched on, then splits the entry into its title and the parsed details.
 */
import { expect, test, vi } from 'vitest'
import type { DeviceApiTrafficEvent } from './edge'
import { createDeviceApiTrafficLogger } from './traffic-logger'

function log(rawData: unknown, direction: DeviceApiTrafficEvent['direction'] = 'request') {
  const logger = { info: vi.fn<(text: string) => void>(), warn: vi.fn<(text: string) => void>() }
  createDeviceApiTrafficLogger({ enabled: true, logger })({
    endpoint: 'light-command-v1',
    direction,
    requestId: null,
    rawData,
  })
  // With nothing written the entry is empty and `JSON.parse` below throws, so a missing entry
  // fails the test.
  const [entry = ''] = (direction === 'error' ? logger.warn : logger.info).mock.calls[0] ?? []
  const firstLineEnd = entry.indexOf('\n')
  return { title: entry.slice(0, firstLineEnd), details: JSON.parse(entry.slice(firstLineEnd)) }
}

test('each event is an entry of its own', () => {
  expect(log({ on: true })).toEqual({
    title: '[DEVICE API RAW][REQUEST] light-command-v1',
    details: {
      event: 'device_api_raw_traffic',
      endpoint: 'light-command-v1',
      direction: 'request',
      requestId: null,
      rawRequest: { on: true },
    },
  })
  expect(log('no', 'error')).toMatchObject({
    title: '[DEVICE API RAW][ERROR] light-command-v1',
    details: { rawErrorResponse: 'no' },
  })
})

test('nothing is written unless switched on', () => {
  const logger = { info: vi.fn(), warn: vi.fn() }
  createDeviceApiTrafficLogger({ logger })({
    endpoint: 'x',
    direction: 'request',
    requestId: null,
    rawData: 1,
  })
  expect(logger.info).not.toHaveBeenCalled()
})

// Names are compared whole, so `sessionId` and `tokens` stay readable. The double mask comes of
// two steps: first the bearer token is replaced, then `Authorization: Bearer` becomes
// `Authorization=[redacted]`.
test.each([
  {
    data: { 'Access-Token': 'a', API_KEY: 'b', session: { id: 1 }, sessionId: 's', tokens: 2 },
    written: {
      'Access-Token': '[redacted]',
      API_KEY: '[redacted]',
      session: '[redacted]',
      sessionId: 's',
      tokens: 2,
    },
  },
  { data: 'Authorization: Bearer abc.def', written: 'Authorization=[redacted] [redacted]' },
  { data: 'password = abc, mypassword=abc', written: 'password=[redacted], mypassword=abc' },
])('secrets are masked in $data', ({ data, written }) => {
  expect(log(data).details.rawRequest).toEqual(written)
})

test('only data inside itself is cut short, and what lies too deep', () => {
  const shared = { on: true }
  const circular: Record<string, unknown> = { first: shared, second: shared }
  circular.self = circular
  expect(log(circular).details.rawRequest).toEqual({ first: shared, second: shared, self: '[circular]' })

  let nested: unknown = 'text at depth 20'
  // The text ends up in 20 lists, the innermost of which is met with 19 around it. With one list
  // more, the innermost is met with 20 around it and is cut.
  for (let depth = 0; depth < 20; depth++) nested = [nested]
  expect(JSON.stringify(log(nested).details.rawRequest)).toContain('text at depth 20')
  expect(JSON.stringify(log([nested]).details.rawRequest)).toContain('[max-depth]')
})
