/*
 * These tests drive the provisioning controller through a real session and a simulated strip, and
 * judge it by its snapshots and by the requests that reached the strip. They cover following an
 * attempt to its end, refusing bad or repeated submissions, and dropping answers that come too
 * late. Cancelling, closing and disposing are tried while other calls are still running. Polling
 * moves only when a test lets fake time pass.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { OrvoBleOpcode } from '../../light-protocol'
import { connectedStrip } from '../../simulator/connected-strip.fixture'
import { WifiProvisioningController } from './wifi-provisioning-controller'

// Texts from `tx` are expected in English. The messages that come from the protocol code are
// expected in Chinese regardless of this.
beforeAll(() => initI18nForTests('en'))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const home = { ssid: 'Garden', password: 'raspberry', hidden: false }
const { getWifiProvisioningState, setWifiCredentials, cancelWifiProvisioning } = OrvoBleOpcode

/** The screen, and a strip that takes three seconds to join a network. */
async function screen() {
  const { strip, session, requests } = await connectedStrip()
  const controller = new WifiProvisioningController({
    read: () => session.readWifiProvisioningState(),
    configure: (credentials) => session.setWifiCredentials(credentials),
    cancel: () => session.cancelWifiProvisioning(),
  })
  const asked = (opcode: number) => requests.filter((request) => request.opcode === opcode).length
  return { strip, session, controller, asked }
}

/**
 * Moves the fake clock and lets promise callbacks run between the timers, so several polls can
 * finish within one call.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

test('a strip is followed until it is online', async () => {
  const { controller, strip, asked } = await screen()
  const steps: string[] = []
  controller.subscribe(({ loading, submitting, currentAttemptId, succeeded }) =>
    steps.push(
      Object.entries({ loading, submitting, currentAttemptId, succeeded })
        .flatMap(([key, on]) => (on ? key : []))
        .join(),
    ),
  )
  await controller.initialize()
  const submission = controller.submit(home)
  // The first call has set `submitting` before its first await, so this one returns without
  // sending anything.
  await controller.submit({ ...home, ssid: 'Neighbour' })
  await submission
  expect(asked(setWifiCredentials)).toBe(1)
  // Reads made before the attempt are subtracted, which leaves only those of the polling.
  const reads = asked(getWifiProvisioningState)
  await pass(2)
  expect(asked(getWifiProvisioningState) - reads).toBe(2)
  // The third poll, at three seconds, finds the strip online. The remaining time shows that
  // polling has stopped.
  await pass(60)
  expect(asked(getWifiProvisioningState) - reads).toBe(3)
  expect(controller.snapshot).toMatchObject({ succeeded: true, currentAttemptId: null, errorMessage: null })
  expect(strip.state.wifi.stored).toEqual(home)
  // The first empty step is the snapshot given on subscribing. The three `currentAttemptId` steps
  // are the accepted submission and two polls; the third poll succeeds.
  expect(steps).toEqual(['', 'loading', '', 'submitting', ...Array(3).fill('currentAttemptId'), 'succeeded'])
})

test.each([
  {
    what: 'the strip finds no network',
    cause: ({ wifi }: StripState) => Object.assign(wifi, { outcome: 'connectTimeout', networkReason: 15 }),
    errorMessage: '连接 Wi-Fi 超时，请检查热点和密码（网络原因码 15）',
  },
  {
    what: 'another phone sends its own',
    // The controller follows attempt 1, so a strip that reports 6 has moved on to another one.
    cause: ({ wifi }: StripState) => Object.assign(wifi, { attemptId: 6 }),
    errorMessage: 'A newer setup started, so this page stopped submitting',
  },
])('following ends when $what', async ({ cause, errorMessage }) => {
  const { controller, strip, asked } = await screen()
  await controller.submit(home)
  cause(strip.state)
  await pass(5)
  expect(controller.snapshot).toMatchObject({ errorMessage, currentAttemptId: null, succeeded: false })
  const reads = asked(getWifiProvisioningState)
  // Five more seconds would hold several polls if the loop were still running.
  await pass(5)
  expect(asked(getWifiProvisioningState)).toBe(reads)
})

type StripState = Awaited<ReturnType<typeof connectedStrip>>['strip']['state']

test('a strip that gives its attempt no number is not followed', async () => {
  const { controller, strip } = await screen()
  // Clears bytes 9 and 10 of the answer, where the attempt number stands, and leaves the candidate
  // in place.
  strip.changeAnswers(setWifiCredentials, (answer) => answer.fill(0, 9, 11))
  await controller.submit(home)
  expect(controller.snapshot).toMatchObject({
    errorMessage: 'The device accepted setup but did not return a valid AttemptId',
    state: { hasCandidate: true },
    currentAttemptId: null,
    submitting: false,
  })
})

test('credentials that no network has are not sent', async () => {
  const { controller, asked } = await screen()
  // 17 characters, but two UTF-8 bytes each: 34 bytes exceed the limit of 32.
  await controller.submit({ ...home, ssid: 'é'.repeat(17) })
  expect(controller.snapshot.errorMessage).toBe('Wi-Fi 名称需为 1–32 个 UTF-8 字节')
  expect(asked(setWifiCredentials)).toBe(0)
})

test('an attempt that runs already is followed, until a read fails', async () => {
  const { controller, session, strip } = await screen()
  // The attempt starts past the controller, which learns of it only from its first read.
  await session.setWifiCredentials(home)
  await controller.initialize()
  expect(controller.snapshot.currentAttemptId).toBe(1)
  strip.loseLink()
  await pass(2)
  // The failed read brings no news of the attempt, so its number stays in the snapshot although
  // polling has ended.
  expect(controller.snapshot).toMatchObject({
    errorMessage: 'light_wifi_provisioning_unsupported',
    currentAttemptId: 1,
  })
})

test('what a refresh learns too late is dropped', async () => {
  const { controller, strip } = await screen()
  await controller.initialize()
  strip.answerAfter(500)
  const refresh = controller.refresh()
  // The refresh is still waiting for its answer when the submission begins, which makes that
  // answer outdated.
  await pass(0.1)
  strip.answerAfter(0)
  await controller.submit(home)
  const { snapshot } = controller
  // Long enough for the late answer, but short of the first poll one second after the submission.
  await pass(0.6)
  await refresh
  // Comparing the object itself shows that no update happened at all, since an update would create
  // a new snapshot.
  expect(controller.snapshot).toBe(snapshot)

  strip.answerAfter(500)
  const lastRefresh = controller.refresh()
  await pass(0.1)
  controller.dispose()
  await pass(0.6)
  await lastRefresh
  expect(controller.snapshot).toBe(snapshot)
})

test('leaving the screen ends an attempt, and only that', async () => {
  const idle = await screen()
  await idle.controller.initialize()
  await idle.controller.close()
  expect(idle.asked(cancelWifiProvisioning)).toBe(0)

  const busy = await screen()
  busy.strip.answerAfter(100)
  const submission = busy.controller.submit(home)
  const close = busy.controller.close()
  // Disposing doesn't stop the `close()` that already waits for the submission; its cancellation
  // still reaches the strip.
  busy.controller.dispose()
  await pass(1)
  await Promise.all([submission, close])
  expect(busy.strip.state.wifi).toMatchObject({ candidate: null, lastError: 'cancelled' })
})

test('cancelling waits for the submission', async () => {
  const { controller, strip } = await screen()
  strip.answerAfter(100)
  const submission = controller.submit(home)
  // Called before the strip has answered the submission. Sent at once, the cancellation could come
  // before there is an answer to act on.
  const cancellation = controller.cancel()
  await pass(1)
  await Promise.all([submission, cancellation])
  expect(strip.state.wifi).toMatchObject({ attemptId: 1, candidate: null })
  expect(controller.snapshot).toMatchObject({ currentAttemptId: null, errorMessage: null, succeeded: false })
})

test('what is cancelled during the first read is not followed', async () => {
  const { controller, session, strip } = await screen()
  await session.setWifiCredentials(home)
  strip.answerAfter(100)
  const loading = controller.initialize()
  // The cancellation outdates the first read, so what that read says about a running attempt is
  // ignored and only `loading` is reset.
  const cancellation = controller.cancel()
  await pass(5)
  await Promise.all([loading, cancellation])
  expect(controller.snapshot).toMatchObject({
    loading: false,
    state: { hasCandidate: false },
    currentAttemptId: null,
    errorMessage: null,
  })
})
