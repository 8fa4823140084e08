/*
 * Sends commands through the adapter to a simulated strip whose delay, outcome and network faults
 * are set in strip.switches. startApp gives the functions that a user's taps go through; calling
 * it again on the same strip plays a restart, because the journal belongs to the strip fixture and
 * outlives the app. The journal holds the command on its way: it must be written before sending
 * and cleared once the command is settled, and the next command or queryPending picks it up. Time
 * is moved with passTime, and commandCount tells how many commands got through to the cloud.
 */
import { expect, test } from 'vitest'
import { passTime } from '../../../dev/cloud/garden.fixture'
import { unansweredForMs } from './commands/hold-times'
import { LightCloudControlAdapter } from './light-cloud-control-adapter'
import { binding, commandFor, journalKey, startStrip } from './strip.fixture'

test('a command is followed until the strip has carried it out', async () => {
  const strip = await startStrip()
  // Three seconds is well within the time for which an accepted command is followed, so the tap
  // ends as confirmed.
  strip.switches.delayMs = 3_000
  const { execute, queryPending } = strip.startApp()
  // Runs while the app waits between two questions. By then the journal must name both the
  // operation and its execution, or a restart at this moment couldn't ask about the command.
  strip.onWait = () =>
    expect(strip.journal.get(journalKey)).toMatch(/^{"operationId":".+","executionId":".+"/)

  expect(await execute('light.power.set', { on: true })).toMatchObject({
    status: 'confirmed',
    result: { displayStatus: 'succeeded', reportedPower: true, powerReportedReadback: 'matched' },
  })
  expect(strip.state.on).toBe(true)
  expect(strip.journal.size).toBe(0)
  expect(await queryPending()).toBe('none')
})

test('a strip that is slow to obey ends as it was told last, also across a restart', async () => {
  const strip = await startStrip()
  // Far longer than any polling lasts, so the receipt can only repeat the last status, which is
  // pending.
  strip.switches.delayMs = 60_000
  const before = strip.startApp()
  expect(await before.execute('light.power.set', { on: true })).toMatchObject({
    status: 'accepted',
    result: { displayStatus: 'pending' },
  })
  // The new app knows of the command through the journal alone.
  const { execute, queryPending } = strip.startApp()
  expect(await queryPending()).toBe('pending')
  // The pending command doesn't block the next one: both reach the cloud, and the count is 2.
  expect(await execute('light.power.set', { on: false })).toMatchObject({ status: 'accepted' })
  expect(strip.commandCount()).toBe(2)

  passTime(60_000)
  expect(await queryPending()).toBe('executed')
  // Off was tapped last and must win, although both commands were carried out late.
  expect(strip.state.on).toBe(false)
})

test('a strip that was slow to switch on is on before it gets the next command', async () => {
  const strip = await startStrip()
  // Too slow for the polling of the first command, which ends as accepted.
  strip.switches.delayMs = 6_000
  const { execute } = strip.startApp()
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'accepted' })
  strip.switches.delayMs = 0
  expect(await execute('light.power.set', { on: false })).toMatchObject({ status: 'confirmed' })
  // If the second command had overtaken the first, the strip would end up switched on.
  expect(strip.state.on).toBe(false)
  expect(strip.journal.size).toBe(0)
})

// The lost tap is followed by another at once, after ten minutes, or after a restart. In none of
// these may the app send the lost one again.
test.each([
  { fault: 'dropped', laterMs: 0, isRestarted: false },
  { fault: 'dropped', laterMs: 600_000, isRestarted: false },
  { fault: 'dropped', laterMs: 600_000, isRestarted: true },
  { fault: 'unavailable', laterMs: 1_000, isRestarted: true },
] as const)(
  'a tap that got lost ("$fault") is never made up for, $laterMs ms later',
  async ({ fault, laterMs, isRestarted }) => {
    const strip = await startStrip()
    const first = strip.startApp()
    await first.execute('light.power.set', { on: true })
    strip.switches.faults.set('light-command-v1', fault)
    // The app can't tell whether the command got through, so the receipt must not say that it
    // failed.
    expect(await first.execute('light.power.set', { on: false })).toMatchObject({ status: 'ambiguous' })
    strip.switches.faults.clear()

    passTime(laterMs)
    const { execute, queryPending } = isRestarted ? strip.startApp() : first
    expect(await execute('light.brightness.set', { brightness: 40 })).toMatchObject({ status: 'confirmed' })
    // Still on, so the lost switch-off was not made up for. Level 102 is 40 percent of 254,
    // rounded.
    expect(strip.state).toMatchObject({ on: true, level: 102 })
    // The first switch-on and the brightness; the lost tap never reached the cloud.
    expect(strip.commandCount()).toBe(2)
    expect(await queryPending()).toBe('none')
  },
)

test.each([1, 2, 3, 4])(
  'whatever the network does, taps arrive in their order, and none twice: %d',
  async (seed) => {
    const strip = await startStrip()
    // Random choices worked out from the seed, so that a failing run can be repeated with the same
    // faults, delays and pauses.
    let number = seed * 7_919
    const choose = <Choice>(choices: readonly Choice[]): Choice => {
      number = (number * 1_103_515_245 + 12_345) % 2 ** 31
      return choices[Math.floor((number / 2 ** 31) * choices.length)] as Choice
    }
    function changeNetwork() {
      // Null is listed twice, so the network is sound in two of five choices.
      const fault = choose(['dropped', 'answer-lost', 'unavailable', null, null] as const)
      if (fault) strip.switches.faults.set('light-command-v1', fault)
      else strip.switches.faults.clear()
    }
    // The network may also change in the middle of a command, while the app waits.
    strip.onWait = changeNetwork
    let app = strip.startApp()
    for (let brightness = 1; brightness <= 25; brightness += 1) {
      changeNetwork()
      strip.switches.delayMs = choose([0, 0, 500, 4_000])
      const tap = app.execute('light.brightness.set', { brightness })
      // About half the taps aren't awaited, so the next one comes while they are still under way.
      // A restart is possible only after an awaited tap.
      if (choose([true, false])) {
        await tap
        app = choose([app, strip.startApp()])
      }
      passTime(choose([0, 500, 5_000, 60_000]))
    }

    // Calm again: with the faults gone and a minute passed, a last tap must get through whatever
    // came before it.
    strip.onWait = () => {}
    strip.switches.faults.clear()
    strip.switches.delayMs = 0
    passTime(60_000)
    expect(await app.execute('light.brightness.set', { brightness: 100 })).toMatchObject({
      status: 'confirmed',
    })
    expect(strip.state.level).toBe(254)
    const levels = strip.sentLevels()
    // Brightness rises with each tap, and one percent is more than two levels, so no two taps
    // share a level. A list equal to its own sorted set therefore has no repeats and no tap out of
    // order; lost taps may be missing from it.
    expect(levels).toEqual([...new Set(levels)].sort((first, second) => first - second))
  },
)

test('a tap whose answer got lost is over before the next one is sent', async () => {
  const strip = await startStrip()
  const { execute } = strip.startApp()
  strip.switches.delayMs = 2_000
  // The command arrives and only its answer is lost, so the strip will switch on two seconds later
  // without the app knowing.
  strip.switches.faults.set('light-command-v1', 'answer-lost')
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'ambiguous' })
  strip.switches.faults.clear()
  strip.switches.delayMs = 0
  // Has to wait for the lost command to be over. Sent at once with no delay, it would be carried
  // out first and the late switch-on would undo it.
  expect(await execute('light.power.set', { on: false })).toMatchObject({ status: 'confirmed' })
  passTime(60_000)
  await execute('light.brightness.set', { brightness: 50 })
  expect(strip.state.on).toBe(false)
  // All three got through: on, off and brightness. The strip stays off even after a further
  // minute.
  expect(strip.commandCount()).toBe(3)
})

test('without a network, every tap is told so', async () => {
  const strip = await startStrip()
  const { execute } = strip.startApp()
  // The star makes requests of all kinds fail, not just those for commands.
  strip.switches.faults.set('*', 'dropped')
  // Every tap gets its own answer, and none is held back by the one before.
  for (const on of [true, false, true]) {
    expect(await execute('light.power.set', { on })).toMatchObject({ errorCode: 'runtime_unavailable' })
  }
  strip.switches.faults.clear()
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'confirmed' })
  // Only the tap after the network came back; the three refused ones aren't sent later.
  expect(strip.commandCount()).toBe(1)
})

test('a command of which the cloud has lost track holds up nothing', async () => {
  const strip = await startStrip()
  // Here the cloud does answer, but its answer is that it doesn't know the outcome.
  strip.switches.outcome = 'ambiguous'
  expect(await strip.startApp().execute('light.power.set', { on: true })).toMatchObject({
    status: 'ambiguous',
    errorCode: 'cloud_command_ambiguous',
    errorMessage: '云端命令结果待确认',
  })
  const { execute, queryPending } = strip.startApp()
  // The entry is still there after a restart and is reported as it stands, yet the next command
  // goes through and clears it.
  expect(await queryPending()).toBe('ambiguous')
  strip.switches.outcome = 'succeeded'
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'confirmed' })
  expect(strip.journal.size).toBe(0)
})

test('a journal entry that nobody can read is given up as well', async () => {
  const strip = await startStrip()
  // Valid JSON of the wrong shape: the operation id must be a string.
  strip.journal.set(journalKey, '{"operationId":7}')
  const { execute, queryPending } = strip.startApp()
  await expect(queryPending()).rejects.toThrow('cloud_command_journal_unreadable')
  // An unreadable entry may still stand for a command on its way, so it is given up only after
  // this time and not at the first look.
  passTime(unansweredForMs)
  expect(await queryPending()).toBe('none')
  // Not even JSON this time, and met by a command instead of a query. The command must get through
  // all the same.
  strip.journal.set(journalKey, 'spoiled')
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'confirmed' })
  expect(strip.journal.size).toBe(0)
})

test('a clock that is set back does not hold up the strip for longer', async () => {
  const strip = await startStrip()
  const { execute } = strip.startApp()
  strip.switches.faults.set('light-command-v1', 'dropped')
  await execute('light.power.set', { on: true })
  strip.switches.faults.clear()
  // One day back, so the lost tap now seems to lie in the future. A wait worked out from the clock
  // alone would last a day longer.
  passTime(-86_400_000)
  // Taken after the clock was set back, so the difference is just the time that the second command
  // took.
  const before = Date.now()
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'confirmed' })
  expect(Date.now() - before).toBeLessThanOrEqual(unansweredForMs)
})

test('a command that waits for a fresh token never leaves the phone and keeps nothing busy', async () => {
  const strip = await startStrip()
  const { execute } = strip.startApp()
  // After an hour the session needs a new token, and the fault on the next line keeps the app from
  // getting one.
  passTime(3_600_000)
  strip.switches.faults.set('token', 'dropped')
  // Failed and not ambiguous: the command itself was never sent, so the strip can't have acted.
  expect(await execute('light.power.set', { on: true })).toMatchObject({
    status: 'failed',
    errorCode: 'control_route_unavailable',
    errorMessage: 'runtime_unavailable',
  })
  // An entry left here would make the next tap wait for a command that doesn't exist.
  expect(strip.journal.size).toBe(0)

  strip.switches.faults.clear()
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'confirmed' })
})

// Both outcomes are final, so the journal has nothing left to ask about.
test.each(['failed', 'cancelled'] as const)('a %s command frees the strip', async (outcome) => {
  const strip = await startStrip()
  strip.switches.outcome = outcome
  const { execute, queryPending } = strip.startApp()
  expect(await execute('light.power.set', { on: true })).toMatchObject({
    status: 'failed',
    errorCode: `connector_${outcome}`,
    errorMessage: '云端命令执行失败',
  })
  expect(await queryPending()).toBe('none')
})

test('a refusal by the cloud is final, and one by the app leaves the way to other routes open', async () => {
  // A guest is turned away by the cloud itself, so the receipt is final.
  const strip = await startStrip({ who: 'guest' })
  const { execute, adapter } = strip.startApp()
  expect(await execute('light.power.set', { on: true })).toMatchObject({
    status: 'failed',
    errorCode: 'forbidden',
    result: undefined,
  })
  // The next two calls go to the adapter itself, since the point is the error it throws:
  // 'not-started' is what lets another route take the command.
  const options = { assertCurrent: () => {}, onDeliveryPhase: () => {} }
  await expect(
    adapter.execute(commandFor('light.brightness.set', { brightness: 101 }), options),
  ).rejects.toMatchObject({ code: 'light_brightness_invalid', deliveryPhase: 'not-started' })
  await expect(
    adapter.execute(commandFor('light.power.set', { on: true }, 'unbound'), options),
  ).rejects.toMatchObject({ code: 'cloud_binding_missing', deliveryPhase: 'not-started' })
  // Neither kind of refusal leaves a command to follow.
  expect(strip.journal.size).toBe(0)
})

test('whatever the backend calls a session that is over, the receipt says that the user must sign in', async () => {
  const strip = await startStrip()
  // The backend's own name for the fault must not show in the receipt, which has one code for a
  // session that is over.
  strip.switches.faults.set('light-command-v1', 'token-expired')
  expect(await strip.startApp().execute('light.power.set', { on: true })).toMatchObject({
    status: 'failed',
    errorCode: 'unauthenticated',
  })
})

test('a full phone refuses the command, and the strip takes the next one when there is room again', async () => {
  const strip = await startStrip()
  const { execute } = strip.startApp()
  // The journal can't be written now, and without an entry a lost command couldn't be traced, so
  // nothing may be sent.
  strip.isStorageFull = true
  expect(await execute('light.power.set', { on: true })).toMatchObject({
    status: 'failed',
    errorMessage: 'phone_storage_full',
  })
  expect(strip.commandCount()).toBe(0)
  strip.isStorageFull = false
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'confirmed' })
})

test('without a network, a command of long ago holds up nothing and is still asked about later', async () => {
  const strip = await startStrip()
  strip.switches.delayMs = 60_000
  const { execute, queryPending } = strip.startApp()
  expect(await execute('light.power.set', { on: true })).toMatchObject({ status: 'accepted' })
  passTime(60_000)
  // All requests fail, the question about the old command included.
  strip.switches.faults.set('*', 'dropped')
  // The query must reject and keep the entry. Had it been dropped, the next query would answer
  // 'none' instead of 'executed'.
  await expect(queryPending()).rejects.toMatchObject({ code: 'runtime_unavailable' })
  strip.switches.faults.clear()
  expect(await queryPending()).toBe('executed')
})

test('a status that cannot be read leaves the command accepted', async () => {
  const strip = await startStrip()
  strip.switches.delayMs = 10_000
  // Set at the first wait, so the command and the first question still succeed and a later
  // question fails.
  strip.onWait = () => strip.switches.faults.set('light-command-v1', 'unavailable')
  const { execute, queryPending } = strip.startApp()
  // The last status that could be read is kept, with the reason for the failed lookup next to it.
  expect(await execute('light.power.set', { on: true })).toMatchObject({
    status: 'accepted',
    result: { displayStatus: 'pending', statusLookupError: 'unavailable' },
  })
  // A query has no receipt to put the error in, so it passes on the failure of the request.
  await expect(queryPending()).rejects.toMatchObject({ status: 503 })
  strip.switches.faults.clear()
  passTime(10_000)
  expect(await queryPending()).toBe('executed')
})

test('nothing is written once another garden is active or the screen has gone', async () => {
  const strip = await startStrip()
  const { execute } = strip.startApp()
  let isCurrent = true
  // Called when the strip's state is read, so the garden changes between that reading and the
  // write. The check right before the write must notice it.
  strip.report = (state) => {
    isCurrent = false
    return state
  }
  const assertCurrent = () => {
    if (!isCurrent) throw new Error('workspace_scope_changed')
  }
  const dimmed = execute('light.brightness.set', { brightness: 50 }, assertCurrent)
  await expect(dimmed).rejects.toThrow('workspace_scope_changed')

  // The screen is already gone when the command starts, and its signal alone must be enough to
  // stop it.
  const producer = new AbortController()
  producer.abort(new Error('screen_closed'))
  const intent = { operation: 'paintSegments' }
  expect(await execute('light.strip.execute', { intent, producerSignal: producer.signal })).toMatchObject({
    status: 'failed',
    errorMessage: 'control_adapter_error',
  })
  // Neither command reached the cloud, and neither left an entry behind.
  expect(strip.commandCount()).toBe(0)
  expect(strip.journal.size).toBe(0)
})

// The first row shows the order of the checks: an action that the cloud can't do is named as the
// reason even when the cloud isn't configured.
test.each([
  { action: 'light.diy.upload', configured: false, reason: 'light_cloud_action_unsupported' },
  { action: 'light.power.set', configured: false, reason: 'cloud_unconfigured' },
  {
    action: 'light.music.configure',
    parameters: { enabled: true, source: 'phone-microphone' },
    reason: 'light_cloud_music_source_unsupported',
  },
  { action: 'light.scene.apply', parameters: { sceneId: -1 }, reason: 'light_cloud_preset_unsupported' },
  { action: 'light.power.set', deviceId: 'unbound', reason: 'cloud_binding_missing' },
])('a probe tells why: $reason', async ({ action, parameters, deviceId, configured = true, reason }) => {
  // Stands where the adapter gets its access to the cloud, so a probe that tried to use it would
  // fail the test.
  const noLight = () => {
    throw new Error('A probe asks nothing of the cloud')
  }
  const resolve = async (id: string) => (id === 'unbound' ? null : binding)
  // The clock stands still at 7, so that observedAt can be compared exactly.
  const adapter = new LightCloudControlAdapter({ resolve }, noLight, {
    configured: () => configured,
    now: () => 7,
  })
  expect(await adapter.probe(commandFor(action, parameters, deviceId))).toEqual({
    available: false,
    readiness: 'unavailable',
    reason,
    observedAt: 7,
  })
})
