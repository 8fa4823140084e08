/*
 * Drives TidroCommandQueue on fake time against a made-up link and checks what is written, when,
 * and how commands end. openQueue gives a test its own queue, frame factory and lists that the
 * queue's callbacks fill. A test starts commands with run, lets pending work go on with settled,
 * and plays the controller by handing frames from answer to acceptNotification. Message ids start
 * at 1 with each factory, so the first frame made fails as command_timeout:1. An answer handed
 * over before its command is on the air fits nothing and is lost, so settled has to come first.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { appState } from '../../platform/app-state.node'
import { DEVICE_CAPABILITIES } from '../model/controller-model'
import {
  type CommandType,
  commandTypeOf,
  DeviceCommandFactory,
  encodeFrame,
  fieldOf,
  KLV,
  type KlvField,
} from '../protocol'
import {
  type TidroCommandOptions,
  TidroCommandQueue,
  type TidroCommandTrace,
  type TidroNotificationTrace,
} from './command-queue'
import { awaited } from './give-way'

beforeEach(() => void vi.useFakeTimers())
// The app state is shared by all tests here. Without the reset, the test that hides the app would
// leave later ones without pauses between chunks.
afterEach(() => {
  vi.useRealTimers()
  appState.change('active')
})

/** A queue, and what leaves it: chunks with the time at which they were written. */
function openQueue() {
  const commands = new DeviceCommandFactory(DEVICE_CAPABILITIES.RQ164TN)
  const startedAt = Date.now()
  const written: { at: number; bytes: Uint8Array }[] = []
  const traces: TidroCommandTrace[] = []
  const received: TidroNotificationTrace[] = []
  const reports: number[] = []
  // Tests change this object after the queue has been built. The transport below therefore looks
  // up both members at each call instead of keeping them.
  const link = { isCurrent: true, write: async () => {} }
  const queue = new TidroCommandQueue(
    {
      isCurrent: () => link.isCurrent,
      async writeChunk(bytes) {
        // Noted before the link has its say, so a chunk whose write fails or hangs counts as
        // written too.
        written.push({ at: Date.now() - startedAt, bytes })
        await link.write()
      },
    },
    {
      onReport: ({ messageId }) => void reports.push(messageId),
      onCommand: (trace) => void traces.push(trace),
      onNotification: (trace) => void received.push(trace),
    },
  )
  // Takes the kind and the message id (byte 4) from the command, so that the queue accepts the
  // frame as its answer. Without a result field it means success.
  const answer = (frame: Uint8Array, ...fields: KlvField[]) =>
    encodeFrame(commandTypeOf(frame) as CommandType, frame[4] ?? 0, fields)
  const outcomes: string[] = []
  /** Notes how the command ends. */
  const run = (name: string, frame: Uint8Array, options?: TidroCommandOptions) => {
    // Both endings are handled here, so an expected failure never becomes an unhandled rejection.
    // The list keeps the order in which commands ended.
    queue.execute(frame, options).then(
      () => outcomes.push(`${name} done`),
      (error: Error) => outcomes.push(`${name}: ${error.message}`),
    )
    return frame
  }
  return { queue, commands, written, traces, received, reports, link, answer, outcomes, run }
}

/**
 * Moves no time, but lets promise callbacks run. The queue starts, ends and follows up commands
 * across several of them, so results show only afterwards.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)
const background: TidroCommandOptions = { priority: 'background' }
const interruptible: TidroCommandOptions = { priority: 'background', interruptible: true }

test('a long frame leaves in pieces of 20 bytes, 12 ms apart', async () => {
  const { commands, written, run } = openQueue()
  const frame = run(
    'write',
    commands.saveSettings({ seasonAdjustmentMonths: Array(12).fill(1), standby: true }),
  )
  await vi.advanceTimersByTimeAsync(100)
  // openQueue sets no chunkDelayMs, so the 12 ms come from TIDRO_TIMING. The first piece leaves
  // without a pause.
  expect(written.map(({ at, bytes }) => [at, bytes.length])).toEqual([
    [0, 20],
    [12, frame.length - 20],
  ])
})

test('a hidden app, which may have no timers, sends the rest of a frame at once', async () => {
  const { commands, written, run, queue, answer } = openQueue()
  const settings = { seasonAdjustmentMonths: Array(12).fill(1), standby: true }
  const frame = run('hidden halfway', commands.saveSettings(settings))
  await settled()
  expect(written).toHaveLength(1)
  // The second piece is waiting for its 12 ms here. Hiding the app has to end that wait, as the
  // clock stands still in this test.
  appState.change('background')
  await settled()
  expect(written).toHaveLength(2)
  // Frees the air for the second command, whose two pieces then leave without any pause: 2 + 2 =
  // 4.
  queue.acceptNotification(answer(frame))
  run('hidden before', commands.saveSettings(settings))
  await settled()
  expect(written).toHaveLength(4)
})

test('a command that nobody wants any more when its turn comes is not sent', async () => {
  const { commands, written, run, queue, answer, outcomes } = openQueue()
  const first = run('first', commands.requestPassword())
  let isWanted = true
  const assertWanted = () => {
    if (!isWanted) throw new Error('too late')
  }
  run('valve', commands.siteOnOff(1, true), { assertWanted })
  await settled()
  // Changed while the valve command waits behind the first. An assertWanted asked on admission
  // would still have passed; it is asked when the turn comes.
  isWanted = false
  queue.acceptNotification(answer(first))
  await settled()
  expect(outcomes).toEqual(['first done', 'valve: too late'])
  expect(written).toHaveLength(1)
})

describe('silence', () => {
  test('a read is written again with its message id, then it fails', async () => {
    const { commands, written, traces, run, outcomes } = openQueue()
    const frame = run('read', commands.requestRecords(), { retryCount: 1, timeoutMs: 3000 })
    // One retry makes two attempts of 3000 ms each, so the failure is due at 6000. This stops one
    // millisecond before it.
    await vi.advanceTimersByTimeAsync(5999)
    expect(written).toEqual([
      { at: 0, bytes: frame },
      { at: 3000, bytes: frame },
    ])
    expect(outcomes).toEqual([])
    await vi.advanceTimersByTimeAsync(1)
    expect(outcomes).toEqual(['read: command_timeout:1'])
    // Each attempt leaves a trace of its own, with its own duration, though the caller sees a
    // single failure.
    expect(traces).toMatchObject([
      { messageId: 1, type: 'request', fields: '5:1', attempt: 1, durationMs: 3000, outcome: 'timeout' },
      { attempt: 2, outcome: 'timeout' },
    ])
  })

  test('time runs while the chunks are written, and the last of them still leaves', async () => {
    const { commands, written, link, run, outcomes } = openQueue()
    // The first chunk takes until 5000, the pause until 5012 and the second chunk until 10012. The
    // time limit runs out in between.
    link.write = () => new Promise((resolve) => setTimeout(resolve, 5000))
    run('write', commands.saveSettings({ seasonAdjustmentMonths: Array(12).fill(1), standby: true }))
    await vi.advanceTimersByTimeAsync(8100)
    expect(written).toHaveLength(2)
    // At 8100 the limit has passed, but an attempt ends only after its last chunk. Otherwise the
    // next command's bytes could mix with the rest of this frame.
    expect(outcomes).toEqual([])
    await vi.advanceTimersByTimeAsync(2000)
    expect(outcomes).toEqual(['write: command_timeout:1'])
  })
})

describe('answers', () => {
  test('a refusal ends a read at once', async () => {
    const { queue, commands, written, traces, run, answer, outcomes } = openQueue()
    // The retries are there to show that they go unused: only silence leads to another attempt,
    // and a refusal is an answer.
    const frame = run('read', commands.requestSettings(), { retryCount: 3 })
    await vi.advanceTimersByTimeAsync(100)
    const sent = written.length
    queue.acceptNotification(answer(frame, fieldOf(KLV.result, 7)))
    await settled()
    expect(outcomes).toEqual(['read: device_result:7'])
    expect(written).toHaveLength(sent)
    expect(traces).toMatchObject([{ outcome: 'device-error', resultCode: 7 }])
  })

  test('only the kind and message id of the command fit; reports go their own way', async () => {
    const { queue, commands, reports, received, run, answer, outcomes } = openQueue()
    const frame = run('read', commands.requestPassword())
    await settled()
    // Has the message id of the waiting read but not its kind, so it is parsed and then dropped.
    // The report has the same id as well and must not end the read either.
    const wrongKind = encodeFrame('write', 1, [])
    const report = encodeFrame('report', 1, [])
    // A request as the app sends it, without the form of an answer. Parsing fails, and the report
    // behind it in the same notification still gets through.
    const unreadable = commands.requestPassword()
    queue.acceptNotification(Uint8Array.of(...wrongKind, ...unreadable, ...report))
    await settled()
    expect(outcomes).toEqual([])
    expect(reports).toEqual([1])

    // The answer is at most 9 bytes long, so three pieces hold it all. The first two are only
    // received; the third completes the frame.
    for (const piece of [0, 3, 6]) queue.acceptNotification(answer(frame).subarray(piece, piece + 3))
    await settled()
    expect(outcomes).toEqual(['read done'])
    expect(received.map(({ stage }) => stage)).toEqual([
      ...['received', 'parsed', 'parse-failed', 'parsed'],
      ...['received', 'received', 'received', 'parsed'],
    ])
  })

  test('after the end of the link nothing is heard or sent', async () => {
    const { queue, commands, written, received, link, run, answer, outcomes } = openQueue()
    const frame = run('first', commands.requestPassword())
    run('second', commands.requestPassword())
    await settled()
    // The first command is already out and can only time out. The second reaches its turn
    // afterwards and fails before a byte is written.
    link.isCurrent = false
    queue.acceptNotification(answer(frame))
    await vi.advanceTimersByTimeAsync(8000)
    expect(outcomes).toEqual(['first: command_timeout:1', 'second: stale_ble_session'])
    expect(received).toEqual([])
    expect(written).toHaveLength(1)
  })
})

test('a failed write ends the command and its remaining pieces', async () => {
  const { commands, written, traces, link, run, outcomes } = openQueue()
  link.write = () => Promise.reject(new Error('ble_not_connected'))
  run('write', commands.saveSettings({ seasonAdjustmentMonths: Array(12).fill(1), standby: true }))
  await vi.advanceTimersByTimeAsync(100)
  expect(outcomes).toEqual(['write: ble_not_connected'])
  expect(written).toHaveLength(1)
  // The link's own error reaches the caller unchanged, while the trace only tells the kind of
  // ending.
  expect(traces).toMatchObject([{ outcome: 'write-error' }])
})

describe('order', () => {
  test('interactive commands go first, and a running background command is waited for', async () => {
    const { queue, commands, run, answer, outcomes } = openQueue()
    const frames = [
      run('active', commands.requestPassword(), background),
      run('background 1', commands.requestPassword(), background),
      run('background 2', commands.requestPassword(), background),
      run('interactive', commands.requestPassword()),
    ]
    expect(queue.size).toBe(4)
    // The first command found the queue empty and started at once. The interactive one then passes
    // both background commands, which keep their order because sorting is stable.
    for (const index of [0, 3, 1, 2]) {
      await settled()
      queue.acceptNotification(answer(frames[index] as Uint8Array))
    }
    await settled()
    expect(outcomes).toEqual(['active done', 'interactive done', 'background 1 done', 'background 2 done'])
    expect(queue.size).toBe(0)
  })

  test('an interactive command cuts interruptible reads short, running or waiting', async () => {
    const { queue, commands, traces, run, answer, outcomes } = openQueue()
    run('running', commands.requestRecords(), interruptible)
    run('waiting', commands.requestRecords(), interruptible)
    await settled()
    const valve = run('valve', commands.siteOnOff(1, true))
    await settled()
    queue.acceptNotification(answer(valve))
    await settled()
    // Sorted, because a waiting read is rejected at once while a running one ends only after its
    // write.
    expect(outcomes.sort()).toEqual([
      'running: command_preempted_by_interactive',
      'valve done',
      'waiting: command_preempted_by_interactive',
    ])
    // Two traces for three commands: the waiting read never had an attempt.
    expect(traces.map(({ outcome }) => outcome)).toEqual(['cancelled', 'success'])
  })

  test('a question that somebody waits for cuts those in the background short, and gives way itself', async () => {
    const { commands, run, outcomes } = openQueue()
    run('records', commands.requestRecords(), interruptible)
    await settled()
    run('program', commands.requestProgram(), awaited)
    run('settings', commands.requestSettings(), interruptible)
    await settled()
    // The settings read is in the background and may not cut the program question short, so it
    // waits behind it.
    expect(outcomes).toEqual(['records: command_preempted_by_interactive'])
    // Turn 1 goes before both 2 and 3, so the running question and the waiting read end. The 50 ms
    // let chunks of the program frame that are still due leave first.
    run('valve', commands.siteOnOff(1, false))
    await vi.advanceTimersByTimeAsync(50)
    expect(outcomes.sort()).toEqual(
      ['program', 'records', 'settings'].map((read) => `${read}: command_preempted_by_interactive`),
    )
  })

  test('a read that is cut short while it is written is not written again', async () => {
    const { commands, written, link, run, outcomes } = openQueue()
    link.write = () => new Promise((resolve) => setTimeout(resolve, 4000))
    run('read', commands.requestSettings(), { ...interruptible, retryCount: 1, timeoutMs: 3000 })
    // At 3000 the attempt has timed out, but its first chunk is under way until 4000. At 3500 no
    // answer is awaited any more, so the valve command can only leave a stop reason, which is
    // looked at before the retry.
    await vi.advanceTimersByTimeAsync(3500)
    run('valve', commands.siteOnOff(1, true))
    await vi.advanceTimersByTimeAsync(10_000)
    expect(outcomes).toEqual(['read: command_preempted_by_interactive'])
    // Message id 2 is the valve command's; a repeated read would have carried 1.
    expect(written.at(-1)?.bytes[4]).toBe(2)
  })
})

test('a cancelled queue fails everything with the reason and drops late answers', async () => {
  const { queue, commands, run, answer, outcomes } = openQueue()
  const frame = run('active', commands.requestPassword())
  run('background', commands.requestPassword(), background)
  run('interactive', commands.requestPassword())
  await settled()
  queue.cancel('tidro_session_closed')
  // The cancelled command no longer awaits anything, so its answer is dropped and cannot turn the
  // failure into success.
  queue.acceptNotification(answer(frame))
  await settled()
  expect(outcomes.sort()).toEqual([
    'active: tidro_session_closed',
    'background: tidro_session_closed',
    'interactive: tidro_session_closed',
  ])
})

// Each row holds the expected error, a way to make the frame, and the options. A frame cut to 6
// bytes is too short; a report, or a frame with its first byte spoilt, has no command type.
test.each<[string, (commands: DeviceCommandFactory) => Uint8Array, TidroCommandOptions]>([
  ['invalid_tidro_command_frame', (commands) => commands.requestPassword().subarray(0, 6), {}],
  ['unsupported_tidro_command_frame', () => encodeFrame('report', 1, []), {}],
  ['unsupported_tidro_command_frame', (commands) => commands.requestPassword().with(0, 0), {}],
  ['invalid_retry_count', (commands) => commands.requestPassword(), { retryCount: 0.5 }],
  ['tidro_write_retry_forbidden', (commands) => commands.siteOnOff(1, true), { retryCount: 1 }],
  [
    'only_background_reads_may_be_interruptible',
    (commands) => commands.requestPassword(),
    { interruptible: true },
  ],
  ['only_background_reads_may_be_interruptible', (commands) => commands.siteOnOff(1, true), interruptible],
])('%s: nothing is sent', async (problem, frame, options) => {
  const { queue, commands, written } = openQueue()
  // The checks run before the command is queued, so a refused call leaves nothing behind.
  await expect(queue.execute(frame(commands), options)).rejects.toThrow(problem)
  expect([queue.size, written.length]).toEqual([0, 0])
})
