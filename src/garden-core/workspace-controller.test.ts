/*
 * Drives the workspace controller against a port held in memory and checks what it sends, what
 * each call returns and what its snapshot shows. The port keeps every command open until a test
 * reports progress or ends it, so overlaps are played out step by step and without timers. Many
 * checks depend on what happens before the first await: calls made in one go overlap, and the
 * order in which they are made is the order under test.
 */
import { describe, expect, test } from 'vitest'
import type { GardenPort, RegistrationResult } from './garden-port'
import type { LightCommandProgress, LightCommandRequest, LightIntent } from './light-command'
import { requirePermission, type WorkspaceSnapshot } from './workspace'
import { WorkspaceController, type WorkspaceControllerOptions } from './workspace-controller'

const garden = (activeYardId = 'yard'): WorkspaceSnapshot => ({
  account: { id: 'ana', email: 'ana@example.com', name: 'Ana' },
  yards: [],
  activeYardId,
})

/** A port whose commands end when the test says so. */
async function openWorkspace(options?: WorkspaceControllerOptions) {
  // The commands that reached the port, in order. One that was superseded while waiting never
  // appears here.
  const sent: {
    intent: LightIntent
    signal: AbortSignal
    report: (state: LightCommandProgress['state'], more?: Partial<LightCommandProgress>) => void
    end: (error?: Error) => void
  }[] = []
  const port: GardenPort & { snapshot: WorkspaceSnapshot; loads: number; registration?: RegistrationResult } =
    {
      snapshot: garden(),
      loads: 0,
      async load(signal) {
        port.loads += 1
        // Gives a later call the chance to abort this reading first. The snapshot is read after
        // the pause, so a change made right after the call is seen.
        await null
        signal.throwIfAborted()
        return port.snapshot
      },
      auth: async () => port.registration,
      async mutate() {},
      // The promise runs its function at once, so the entry is in the list as soon as the
      // controller has called the port.
      command: ({ intent, requestId }, signal, onProgress) =>
        new Promise((resolve, reject) => {
          const end = (error?: Error) => (error ? reject(error) : resolve())
          const report = (state: LightCommandProgress['state'], more = {}) =>
            onProgress({ requestId, commandExecutionId: 'run', state, ...more })
          // An aborted command fails with the reason of its signal. Ending it afterwards has no
          // effect, since a promise settles once.
          signal.addEventListener('abort', () => reject(signal.reason))
          sent.push({ intent, signal, report, end })
        }),
    }
  const workspace = new WorkspaceController(port, options)
  // The first reading makes "yard" the active one, which the commands below are meant for. It also
  // counts as the first of the loads.
  await workspace.refresh()

  const command = (intent: LightIntent, more: Partial<LightCommandRequest> = {}) =>
    workspace.executeWithResult({ yardId: 'yard', deviceId: 'strip', requestId: 'r', intent, ...more })
  /** Ends the commands as they come, until nothing is left to do. */
  async function endAll() {
    // Each turn ends the newest command and lets waiting promises move on. Ending one twice does
    // no harm, so a fixed number of turns is enough for the few commands used here. Meant for
    // commands in turn, where the newest is the one still open.
    for (let turn = 0; turn < 100; turn += 1) {
      sent.at(-1)?.end()
      await null
    }
    // Brightness commands are listed by their percentage and others by their operation, which
    // tells the values of a stream apart.
    return sent.map(({ intent }) => ('brightness' in intent ? intent.brightness : intent.operation))
  }
  // Handed out without its object, so getSnapshot has to work without being called on the
  // workspace.
  return { port, sent, workspace, command, endAll, view: workspace.getSnapshot }
}

const brightness = (percent: number): LightIntent => ({ operation: 'setBrightness', brightness: percent })
const red: LightIntent = {
  operation: 'setGlobalColor',
  color: { mode: 'hueSaturation', hueDegrees: 0, saturationPercent: 100, brightnessPercent: 50 },
}
const aurora: LightIntent = {
  operation: 'applyPreset',
  key: 'aurora',
  speed: 35,
  intensity: 65,
  direction: 'forward',
}
const off: LightIntent = { operation: 'setPower', on: false }
const statusesOf = async (commands: ReturnType<WorkspaceController['executeWithResult']>[]) =>
  (await Promise.all(commands)).map(({ status }) => status)

describe('reading', () => {
  test('the newest refresh is the one that counts', async () => {
    const { port, workspace, view } = await openWorkspace()
    const first = workspace.refresh()
    port.snapshot = garden('other')
    // The overtaken refresh must settle as well, and its abort may show neither as an error nor as
    // loading that doesn't end.
    await Promise.all([first, workspace.refresh()])
    expect(view()).toMatchObject({ snapshot: { activeYardId: 'other' }, loading: false, error: null })
  })

  test('a change that overtakes a refresh ends its loading, and refuses others meanwhile', async () => {
    const { workspace, view } = await openWorkspace()
    const refresh = workspace.refresh()
    const change = workspace.mutate({ operation: 'updateProfile', name: 'Ana' }, 'r')
    expect(view()).toMatchObject({ loading: false, busy: true })
    const during = view()
    // While one change runs a second isn't queued: it gives false at once and leaves the first
    // alone.
    expect(await workspace.mutate({ operation: 'updateProfile', name: 'Bea' }, 's')).toBe(false)
    await workspace.refresh()
    // Compared by identity: a refresh during a change may not even publish an equal snapshot.
    expect(view()).toBe(during)
    // The overtaken refresh resolves with nothing instead of rejecting, so callers needn't catch
    // it.
    expect([await change, await refresh]).toEqual([true, undefined])
    expect(view()).toMatchObject({ busy: false, notice: 'saved', error: null })
  })

  test('listeners hear every change until they leave', async () => {
    const { workspace } = await openWorkspace()
    let changes = 0
    const leave = workspace.subscribe(() => {
      changes += 1
    })
    workspace.clearFeedback()
    leave()
    workspace.clearFeedback()
    expect(changes).toBe(1)
  })
})

describe('signing in', () => {
  const register = { operation: 'register', email: 'a@example.com', password: 'garden-1' } as const

  // A port may return no result at all. For a registration that is an error, because nobody could
  // say whether the account still needs confirming.
  test.each([
    { registration: 'confirmation-required' as const, view: { notice: 'check_email', error: null } },
    { registration: 'signed-in' as const, view: { notice: null, snapshot: garden() } },
    { registration: undefined, view: { error: 'registration_result_missing' } },
  ])('a registration that ends $registration shows $view', async ({ registration, view }) => {
    const { port, workspace } = await openWorkspace()
    port.registration = registration && { registration }
    await workspace.authenticate(register)
    expect(workspace.getSnapshot()).toMatchObject({ busy: false, ...view })
  })

  test('whoever is signed in has an account', async () => {
    const { port, workspace, view } = await openWorkspace()
    port.registration = { registration: 'signed-in' }
    port.snapshot = { account: null, yards: [], activeYardId: null }
    // The port says "signed-in", but the reading that follows finds no account. The call still
    // resolves, and the error is shown in the snapshot only.
    expect(await workspace.authenticate(register)).toBeUndefined()
    expect(view().error).toBe('unauthenticated')
  })

  test('it overtakes a command, whose progress is no longer shown', async () => {
    const { sent, workspace, command, view } = await openWorkspace()
    const running = command(off)
    const step = workspace.authenticate({ operation: 'login', email: 'a@example.com', password: 'p' })
    // Comes after the sign-in has begun and must be ignored, or the old command would show up in
    // the new session.
    sent[0]?.report('executed')
    expect(await running).toMatchObject({ status: 'failed' })
    await step
    expect(view()).toMatchObject({ command: null, error: null, busy: false })
  })

  test('a session that ended leaves nothing behind', async () => {
    const { sent, workspace, command, view } = await openWorkspace()
    const running = command(off)
    workspace.invalidateSession()
    // Checked without waiting: the command has to be aborted within the call that ends the
    // session.
    expect(sent[0]?.signal.aborted).toBe(true)
    await running
    expect(view()).toMatchObject({
      snapshot: { account: null },
      busy: false,
      command: null,
      error: 'unauthenticated',
    })
  })
})

describe('a command', () => {
  test.each([
    { last: 'reported', result: { status: 'completed' }, view: { error: null } },
    {
      last: 'failed',
      result: { status: 'failed', error: 'command_failed' },
      view: { error: 'command_failed', command: { state: 'failed', commandExecutionId: 'run' } },
    },
    {
      last: 'ambiguous',
      result: { status: 'failed', error: 'command_ambiguous' },
      view: { error: 'command_ambiguous', command: { state: 'ambiguous' } },
    },
  ] as const)('last seen $last gives $result', async ({ last, result, view }) => {
    const { sent, workspace, command } = await openWorkspace()
    const running = command(off)
    // Without serializeCommands nothing waits: a second command is superseded while the first
    // still runs.
    expect(await command(red)).toEqual({ status: 'superseded' })
    sent[0]?.report(last)
    // The port ends without an error in all three rows, so the result comes from the last state
    // reported and not from the promise.
    sent[0]?.end()
    expect(await running).toEqual(result)
    expect(workspace.getSnapshot()).toMatchObject({ busy: false, ...view })
  })

  test('is followed by a reading, unless the light would not report', async () => {
    const { port, sent, command, view } = await openWorkspace()
    const quiet = command(off)
    sent[0]?.report('executed', { stateReadbackSkipped: true })
    sent[0]?.end()
    await quiet
    // One load is the reading from opening the workspace. The light won't report its new state, so
    // the command adds none.
    expect([port.loads, view().busy]).toEqual([1, false])

    const running = command(off)
    // Replaced only now, so that the reading after the second command fails. The command stays
    // completed, and the failed reading shows up as an error beside it.
    port.load = async () => {
      throw new Error('offline')
    }
    sent[1]?.report('reported')
    sent[1]?.end()
    expect(await running).toEqual({ status: 'completed' })
    expect(view()).toMatchObject({ busy: false, error: 'offline', command: { state: 'reported' } })
  })
})

describe('commands in turn', () => {
  const inTurn = { serializeCommands: true }

  test('of the values that wait only the newest is sent, but every colour', async () => {
    const { command, endAll } = await openWorkspace(inTurn)
    // All six are asked for before anything can end. 2 replaces 1, 3 replaces 2 and 4 replaces 3,
    // while the two reds are both sent although they are equal.
    const commands = [brightness(1), brightness(2), brightness(3), brightness(4), red, red].map((intent) =>
      command(intent),
    )
    expect(await endAll()).toEqual([4, 'setGlobalColor', 'setGlobalColor'])
    expect(await statusesOf(commands)).toEqual([
      ...Array(3).fill('superseded'),
      ...Array(3).fill('completed'),
    ])
  })

  test('switching off outdates what waits and what was made before, on this light only', async () => {
    const { workspace, command, endAll } = await openWorkspace(inTurn)
    // Read before anything is sent, as a stream does when it begins. Both values belong to this
    // one light.
    const writeEpoch = workspace.deviceWriteEpoch('yard', 'strip')
    const effectEpoch = workspace.deviceEffectEpoch('yard', 'strip')
    // The first red still goes out. Switching off drops the second red and the preset, which wait
    // for the same light, but not the 5 for the other one. The off command carries the old epoch
    // itself and is sent. After it 6 is outdated by that epoch, while 7 reads a new one, since the
    // entries are evaluated in order.
    const commands = [
      command(red),
      command(red, { writeEpoch }),
      command(aurora),
      command(brightness(5), { deviceId: 'strip 2' }),
      command(off, { writeEpoch }),
      command(brightness(6), { writeEpoch }),
      command(brightness(7), { writeEpoch: workspace.deviceWriteEpoch('yard', 'strip') }),
    ]
    // The effect epoch has moved before any command has ended, so whoever holds the old one can
    // tell right away.
    expect(workspace.deviceEffectEpoch('yard', 'strip')).not.toBe(effectEpoch)
    expect(await endAll()).toEqual(['setGlobalColor', 5, 'setPower', 7])
    expect(await statusesOf(commands)).toEqual([
      'completed',
      'superseded',
      'superseded',
      'completed',
      'completed',
      'superseded',
      'completed',
    ])
  })

  test('neither another garden nor a producer that has left gets what waits', async () => {
    const { port, workspace, command, endAll } = await openWorkspace(inTurn)
    const producer = new AbortController()
    // The first command is for the garden that is still active. The second loses its producer
    // before its turn, and the third is left to the change of garden.
    const waiting = [command(off), command(red, { producerSignal: producer.signal }), command(red)]
    producer.abort()
    port.snapshot = garden('other')
    // The reading after the first command finds another garden.
    expect(await endAll()).toEqual(['setPower'])
    expect(await statusesOf(waiting)).toEqual(['completed', 'superseded', 'superseded'])
    // Nobody ends this one, so it has to come back without reaching the port.
    expect(await command(red, { producerSignal: producer.signal })).toEqual({ status: 'superseded' })
    expect(workspace.getSnapshot().busy).toBe(false)
  })
})

test.each([
  { role: 'owner', control: true, update: true },
  { role: 'user', control: true, update: false },
  { role: 'guest', control: false, update: false },
] as const)('the role $role controls: $control, changes the yard: $update', ({ role, control, update }) => {
  // The permission check throws instead of answering. The code is compared in the catch, so an
  // error of another kind fails the test and isn't taken for a refusal.
  const isAllowed = (yardUpdate: boolean) => {
    try {
      requirePermission({ role }, yardUpdate)
      return true
    } catch (error) {
      expect(error).toMatchObject({ code: 'forbidden' })
      return false
    }
  }
  // A user may control the lights but not change the yard, and a guest may do neither.
  expect([isAllowed(false), isAllowed(true)]).toEqual([control, update])
})
