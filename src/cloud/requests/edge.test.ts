/*
 * Runs `invokeEdge` against a backend fixture that gives one prepared answer, and looks at two
 * things: what the caller gets and what the traffic hook is shown. The cases cover successful
 * envelopes, refusals in an envelope, answers from a gateway that have no envelope, and lost
 * connections. The hook throws in every test, so each of them also shows that a failing log
 * doesn't disturb the call.
 */
import { expect, test } from 'vitest'
import { type BackendAnswer, connect, startBackend } from '../backend.fixture'
import { type DeviceApiTrafficEvent, invokeEdge } from './edge'

/**
 * Never rejects for a failed call: the error comes back as `{ error }` in `outcome`, beside the
 * events, so that both can be compared.
 */
async function call(answer: BackendAnswer, body: Record<string, unknown> = { requestId: 'sent' }) {
  const { client } = connect(await startBackend(() => answer))
  const events: DeviceApiTrafficEvent[] = []
  const outcome = await invokeEdge(client, 'device-list-v1', body, (event) => {
    // Recorded before the throw, otherwise the tests would see no events.
    events.push(event)
    throw new Error('a broken log')
  }).catch((error: unknown) => ({ error }))
  return { outcome, events }
}

// `ok: true` decides alone: an error that stands beside the data is ignored, and missing data
// comes out as undefined.
test.each([
  { what: 'null', json: { ok: true, data: null }, data: null },
  { what: 'nothing', json: { ok: true }, data: undefined },
  { what: 'data beside an error', json: { ok: true, data: [1], error: { message: 'ignored' } }, data: [1] },
])('a successful call gives $what', async ({ json, data }) => {
  expect((await call({ json })).outcome).toEqual(data)
})

/**
 * The spaces around the id are deliberate: the error must carry the trimmed 'r-1'.
 */
const envelope = (error: object) => ({ ok: false, error, requestId: ' r-1 ' })

// The backend's own word on `retryable` beats what the status suggests: 503 with false isn't
// retryable, 400 with true is. A blank message gives way to the general text and a blank code to
// undefined. Under HTTP success the error has no status, and `ok` must be the boolean true, as the
// text 'true' counts as a failure.
test.each<{ what: string; answer: BackendAnswer; error: object }>([
  {
    what: 'the envelope of a refused call',
    answer: {
      status: 409,
      json: envelope({ message: ' Stale ', code: 'revision_conflict', hint: 'Reload' }),
    },
    error: {
      code: 'conflict',
      message: 'Stale',
      serverCode: 'revision_conflict',
      hint: 'Reload',
      requestId: 'r-1',
      status: 409,
    },
  },
  {
    what: 'a backend that says not to repeat',
    answer: { status: 503, json: envelope({ message: ' ', code: ' ', retryable: false }) },
    error: { code: 'runtime_unavailable', message: '请求失败', serverCode: undefined, retryable: false },
  },
  {
    what: 'a backend that says to repeat',
    answer: { status: 400, json: envelope({ retryable: true }) },
    error: { code: 'bad_request', retryable: true },
  },
  {
    what: 'a failure under HTTP success',
    answer: { json: envelope({ message: 'No', code: 'device_not_found' }) },
    error: { code: 'internal_error', message: 'No', serverCode: 'device_not_found', status: undefined },
  },
  {
    what: 'a failure without a word',
    answer: { json: { ok: 'true' } },
    error: { code: 'internal_error', message: '请求失败' },
  },
  {
    what: 'a list in place of an envelope',
    answer: { json: [] },
    error: { code: 'internal_error', message: '服务端未返回预期数据' },
  },
  {
    what: 'a gateway',
    answer: { status: 502, text: 'Bad gateway' },
    error: { code: 'runtime_unavailable', message: '网络或服务暂时不可用', status: 502, retryable: true },
  },
  {
    what: "a gateway's refusal of the token",
    answer: { status: 401, json: { code: 401, message: 'Invalid JWT' } },
    error: { code: 'unauthenticated', message: '登录状态已失效，请重新登录', status: 401 },
  },
  {
    what: 'an unknown status',
    answer: { status: 418, text: 'Teapot' },
    error: { code: 'internal_error', message: 'Edge Function returned a non-2xx status code', status: 418 },
  },
  {
    what: 'a lost connection',
    answer: 'dropped',
    error: { code: 'runtime_unavailable', status: undefined, retryable: true },
  },
])('$what becomes an error', async ({ answer, error }) => {
  // Compares only the members that a case names; one listed as undefined must really have no
  // value.
  expect((await call(answer)).outcome).toMatchObject({ error: { name: 'CorvaneError', ...error } })
})

test('the traffic hook sees request and answer as they are, under the id that the backend names', async () => {
  const json = { ok: true, data: 1, requestId: 'handled' }
  // The outer id is blank, so the request event takes 'inner' from `input`. The response event
  // follows the id in the answer, 'handled'.
  const body = { requestId: ' ', input: { requestId: 'inner' } }
  const { events } = await call({ json }, body)
  expect(events).toEqual([
    { endpoint: 'device-list-v1', direction: 'request', requestId: 'inner', rawData: body },
    { endpoint: 'device-list-v1', direction: 'response', requestId: 'handled', rawData: json },
  ])
})

// The body is shown parsed where it is JSON and as text otherwise. A dropped connection has no
// response at all.
test.each<{ answer: BackendAnswer; response: object | undefined }>([
  { answer: { status: 500, json: { broken: true } }, response: { status: 500, body: { broken: true } } },
  { answer: { status: 502, text: 'Bad gateway' }, response: { status: 502, body: 'Bad gateway' } },
  { answer: 'dropped', response: undefined },
])('the traffic hook sees what stood in a failed answer', async ({ answer, response }) => {
  const { events } = await call(answer)
  // The hook threw on the first event and is still called for the second.
  expect(events.map(({ direction }) => direction)).toEqual(['request', 'error'])
  // These answers name no request id, so the one that was sent stands in.
  expect(events[1]?.requestId).toBe('sent')
  // The wording of the raw error isn't fixed here, only that it has a name and a message as text.
  const error = { name: expect.any(String), message: expect.any(String) }
  expect(events[1]?.rawData).toEqual({ data: null, error, response })
})
