/*
 * Drives the controller commands through the app's client against a local backend that gives one
 * fixed answer per test. A call is made to fail either by altering the question while the answer
 * stays, or by altering a single part of a good answer. The expected message then tells which
 * check refused it, and the recorded requests show what was really sent. The sample records build
 * on one another by spreading, so a change to `operation` or `request` reaches most tests.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'

/**
 * Takes a single digit, 0 to 9; a second one would make the last group of the UUID too long.
 */
const id = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`
const controller = { yardId: id(1), controllerId: id(2) }
const request = { ...controller, requestId: id(3) }
const lampId = id(4)
const lamp = { kind: 'child', childDeviceId: lampId } as const
const groupTarget = { kind: 'group', groupId: id(5) } as const
const dim = { kind: 'brightness', percent: 40 } as const

/**
 * A finished command that fits `request`, `lamp` and `dim`. As the target is a lamp, `deviceId`
 * repeats the lamp's id.
 */
const operation = {
  ...request,
  target: lamp,
  action: dim,
  operationId: id(6),
  deviceId: lampId,
  dispatchStatus: 'accepted',
  executionStatus: 'succeeded',
  confirmationStatus: 'confirmed',
  terminal: true,
  createdAt: '2026-01-01T00:00:00Z',
  claimedAt: '2026-01-01T00:00:00Z',
  updatedAt: '2026-01-01T00:00:00Z',
}
const failure = (message: string) => ({ code: 'internal_error', message })
const refused = { code: 'bad_request', message: 'Invalid controller request' }

/**
 * The backend gives the same data whatever is asked, so a mismatch is made by asking for something
 * else.
 */
const controlAnswering = async (data: unknown) => {
  const { controllerControl, requests } = await cloudAnswering(data)
  return { ...controllerControl, requests }
}

test('a command is answered with its own operation', async () => {
  const { control, requests } = await controlAnswering(operation)
  const command = { ...request, target: lamp, action: dim }
  expect(await control(command)).toEqual(operation)
  expect(requests[0]).toMatchObject({ path: '/functions/v1/controller-command-v1' })
  expect(requests[0]?.body).toEqual({ operation: 'control', input: command })

  // The answer still says 40 percent. Its request id fits, so it passes `readOperation` and fails
  // at the comparison of the actions.
  const other = control({ ...command, action: { ...dim, percent: 41 } })
  await expect(other).rejects.toMatchObject(failure('Controller operation intent mismatch'))
  // The answer carries id 3 where id 9 was sent, which `readOperation` notices before target and
  // action are compared.
  const later = control({ ...command, requestId: id(9) })
  await expect(later).rejects.toMatchObject(failure('Invalid controller operation response'))
})

test('an output can only be switched', async () => {
  const { control, requests } = await controlAnswering(operation)
  const command = { ...request, target: { kind: 'output', outputId: '1' }, action: dim } as const
  await expect(control(command)).rejects.toMatchObject(refused)
  // The parser refuses the brightness before anything is sent; the backend would have answered
  // this command with a success.
  expect(requests).toEqual([])
})

test('all outputs are switched by one command', async () => {
  // Each output has an operation of its own, with ids 0, 1 and 2, apart from request id 3 and
  // operation id 7 of the whole command.
  const items = ['1', '2', '3'].map((outputId, index) => ({
    ...operation,
    target: { kind: 'output', outputId },
    action: { kind: 'power', on: true },
    deviceId: controller.controllerId,
    requestId: id(index),
    operationId: id(index),
  }))
  const answer = { ...request, on: true, operationId: id(7), items }
  const { master, requests } = await controlAnswering(answer)
  expect(await master({ ...request, on: true })).toEqual(answer)
  expect(requests[0]?.body).toEqual({ operation: 'master', input: { ...request, on: true } })
  // The answer reports `on: true`, so a command to switch off can't take it for its own.
  const off = master({ ...request, on: false })
  await expect(off).rejects.toMatchObject(failure('Invalid controller master response'))
})

test('an operation is followed until nobody waits for it', async () => {
  const unknown = { executionStatus: 'ambiguous', confirmationStatus: 'not_confirmed' }
  // The effect stayed unknown, and `observationClosedAt` records that the waiting has ended.
  // `closeObservation` insists on that time, while `status` also gives operations without it.
  const closed = { ...operation, ...unknown, observationClosedAt: '2026-01-01T00:01:00Z' }
  const question = { ...request, operationId: id(6) }
  const { status, closeObservation, requests } = await controlAnswering(closed)
  expect(await status(question)).toEqual(closed)
  expect(await closeObservation(question)).toEqual(closed)
  expect(requests.map(({ body }) => body)).toEqual([
    { ...question, operation: 'status' },
    { ...question, operation: 'close-observation' },
  ])
  // The answer is about operation 6, not 7.
  const another = status({ ...question, operationId: id(7) })
  await expect(another).rejects.toMatchObject(failure('Invalid controller operation response'))

  // This operation is well formed and has the right id, so it gets through `readOperation`; it is
  // refused for lack of a closing time.
  const open = await controlAnswering(operation)
  await expect(open.closeObservation(question)).rejects.toMatchObject(
    failure('Invalid observation close response'),
  )
})

// The cases fail one stage after another: no list at all, an item that is no operation, an item of
// another controller, and the same operation twice.
test.each([
  { data: [], message: 'Invalid controller operations' },
  { data: { items: [{}] }, message: 'Invalid controller operation response' },
  {
    data: { items: [{ ...operation, controllerId: id(8) }] },
    message: 'Invalid controller operation response',
  },
  { data: { items: [operation, operation] }, message: 'Duplicate controller operations' },
])('recent operations: $message', async ({ data, message }) => {
  const { recent } = await controlAnswering(data)
  await expect(recent(request)).rejects.toMatchObject(failure(message))
})

const settings = { mode: 'cct', brightness: 80, kelvin: 3000, speed: 50 } as const
const saved = {
  ...controller,
  target: lamp,
  revision: 2,
  syncStatus: 'in_sync',
  settings,
  application: { kind: 'legacy', overriddenMemberIds: [lampId] },
  savedBy: 'ana',
}
const readLighting = { ...request, target: lamp, operation: 'lighting-read' } as const

test('saved lighting keeps what else the cloud tells about it', async () => {
  const { lighting, requests } = await controlAnswering(saved)
  expect(await lighting(readLighting)).toEqual(saved)
  expect(requests[0]?.body).toEqual(readLighting)

  // A lamp for which nothing was saved has revision 0, the status "empty" and null settings.
  // `application` is taken out because this answer has to do without it.
  const { application, ...none } = { ...saved, revision: 0, syncStatus: 'empty', settings: null }
  expect(await (await controlAnswering(none)).lighting(readLighting)).toEqual(none)
})

// Each case changes a good answer of revision 2. The first three break the tie between revision,
// settings and status: revision 0 goes with "empty" and null settings, a later one with neither.
// The last two answer for another target or another yard than the one asked about.
test.each([
  { revision: 0, settings: null, syncStatus: 'pending' },
  { settings: null },
  { syncStatus: 'empty' },
  { application: null },
  { application: { kind: 'default', overriddenMemberIds: [id(9)] } },
  { target: groupTarget },
  { yardId: id(9) },
])('saved lighting with %j is refused', async (change) => {
  const { lighting } = await controlAnswering({ ...saved, ...change })
  await expect(lighting(readLighting)).rejects.toMatchObject(failure('Invalid saved lighting response'))
})

test('a group is previewed in the revision that the sender knows', async () => {
  const accepted = { accepted: true, requestId: id(3), commandExecutionId: 'execution-1' }
  // `queue` is an extra that the result must not contain; a preview's acceptance is cut down to
  // its known fields, unlike saved lighting.
  const { lighting, requests } = await controlAnswering({ ...accepted, queue: 1 })
  const preview = { ...request, target: groupTarget, settings, operation: 'lighting-preview' } as const
  expect(await lighting({ ...preview, groupRevision: 1 })).toEqual(accepted)
  // A group needs its revision and a lamp must not have one. Both are refused before sending, so
  // the count below stays at one.
  await expect(lighting(preview)).rejects.toMatchObject(refused)
  await expect(lighting({ ...preview, target: lamp, groupRevision: 1 })).rejects.toMatchObject(refused)
  expect(requests).toHaveLength(1)
})

/**
 * The operation ids differ throughout, so that a refusal further down isn't caused by a repeated
 * id unless the case is about that.
 */
const color = { ...operation, action: { kind: 'color', hue: 10, saturation: 20 }, operationId: id(7) }
const preview = { ...operation, action: { kind: 'preview', settings }, operationId: id(8) }
const cycle = { mode: 'pulse', speed: 1, brightness: 1, colors: [{ hue: 1, saturation: 1 }] }
const effect = { ...operation, action: { kind: 'effect', recipe: cycle }, operationId: id(9) }
const power = { ...operation, action: { kind: 'power', on: true } }
const ambiguous = { executionStatus: 'ambiguous', confirmationStatus: 'not_confirmed' }

test('the last lighting is one operation of each kind', async () => {
  const lastLighting = async (records: object[]) => {
    // `more` stands for a field that the client doesn't know; the expected result below leaves it
    // out.
    const control = await controlAnswering({ ...controller, target: lamp, records, more: true })
    return control.lastLighting({ ...request, target: lamp })
  }
  expect(await lastLighting([operation, color, effect])).toEqual({
    ...controller,
    target: lamp,
    records: [operation, color, effect],
  })
  // The device id changes together with the target, so the record agrees with itself and is wrong
  // only for the lamp that was asked about.
  const elsewhere = { ...operation, target: { ...lamp, childDeviceId: id(9) }, deviceId: id(9) }
  // In turn: a preview beside an effect, a kind that isn't lighting to restore, an outcome that
  // stayed unknown, another lamp, and two kinds sharing one operation id.
  const refusedRecords = [
    [preview, effect],
    [power],
    [{ ...operation, ...ambiguous }],
    [elsewhere],
    [operation, { ...color, operationId: operation.operationId }],
  ]
  for (const records of refusedRecords) {
    await expect(lastLighting(records)).rejects.toMatchObject(failure('Invalid last lighting response'))
  }
})
