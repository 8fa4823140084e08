/*
 * Drives PhoneMusicSession from the sound that comes in to the frames that go out, with a
 * simulated microphone below the real capture class and an array in place of the light. Each test
 * builds its own set with `prepare`: sound made by `hear` is analysed at once, waits in the
 * session, and reaches `sent` when the send timer fires. Timers are fake, so they fire only when
 * `tick` moves the time, and a test can look at what happens between two sends. The app state is
 * the one thing the tests share.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { bootstrapI18n, tx } from '../../../i18n'
import type { MusicFeatureFrame } from '../../../light-protocol'
import { appState } from '../../../platform/app-state.node'
import type { AudioCapture, AudioListener } from '../../../platform/audio-capture'
import type { PermissionAnswer } from '../../../platform/permissions/permission'
import { NativePhoneMicrophoneCapture } from './phone-microphone'
import { PhoneMusicSession } from './phone-music-session'
import { soundBytes, tone } from './sounds.fixture'

beforeAll(() => bootstrapI18n())

beforeEach(() => {
  vi.useFakeTimers()
  // The session is built without an app state of its own and follows this shared one. A test may
  // end in the background, and the next start would then be refused.
  appState.change('active')
})
afterEach(() => vi.useRealTimers())

const musicFormat = { sampleRate: 16_000, channels: 1, bitsPerSample: 16 }

/** A phone whose user answers when the test says so. */
function simulatedMicrophone({ isPermitted = true } = {}) {
  // Set only between a successful start and a stop, so it doubles as the sign that the microphone
  // is open.
  let listener: AudioListener | null = null
  // One entry for each request still open, oldest first. A request stays pending until `answer`
  // takes it out.
  const answers: ((answer: PermissionAnswer) => void)[] = []
  let startFailure: Error | null = null
  const microphone: AudioCapture = {
    isPermitted: async () => isPermitted,
    requestPermission: () => new Promise((resolve) => answers.push(resolve)),
    async start(newListener) {
      // Thrown before the listener is kept, so a failed start leaves the microphone closed.
      if (startFailure) throw startFailure
      listener = newListener
    },
    async stop() {
      listener = null
    },
  }
  return {
    microphone,
    isOpen: () => listener !== null,
    answer: (answer: PermissionAnswer) => answers.shift()?.(answer),
    failToStart: (message: string) => {
      startFailure = new Error(message)
    },
    // Without a listener the sound is lost. One frame is 320 samples, or 20 ms, and holds exactly
    // 20 swings of the 1000 Hz tone, so frames from separate calls join without a jump.
    hear: (frames = 1, format = musicFormat) =>
      listener?.onChunk({ bytes: soundBytes(tone(1000), frames), ...format }),
    interrupt: () => listener?.onError({ code: 'capture_interrupted', message: 'phone call' }),
  }
}

function prepare(options?: Parameters<typeof simulatedMicrophone>[0]) {
  const phone = simulatedMicrophone(options)
  const sent: MusicFeatureFrame[] = []
  // The session looks the method up at every send, so a test can replace it after the session is
  // built.
  const light = { pushMusicFeatures: async (frame: MusicFeatureFrame) => void sent.push(frame) }
  const capture = new NativePhoneMicrophoneCapture(phone.microphone)
  const session = new PhoneMusicSession({ sink: light, capture })
  const states: string[] = []
  session.subscribe(({ state }) => {
    // Subscribing reports the state at once, so the list begins with "idle". Reports that change
    // only the analysis or the sensitivity repeat the state and are left out.
    if (states.at(-1) !== state) states.push(state)
  })
  return { phone, light, sent, session, states }
}

/**
 * 40 ms is the session's default send interval. The async form also lets promises settle between
 * timers.
 */
const tick = (ms = 40) => vi.advanceTimersByTimeAsync(ms)

test('a frame goes out every 40 ms, numbers count them all, also over a pause', async () => {
  const { phone, sent, session, states } = prepare()
  await session.start(120)
  expect(session.snapshot).toMatchObject({ state: 'streaming', sensitivity: 100 })
  // Three frames in one chunk get the numbers 0, 1 and 2. A send takes 40 / 20 = 2 frames off the
  // front and keeps the later one, so number 1 goes first and number 2 follows. Number 0 is never
  // sent, but it is counted.
  phone.hear(3)
  expect(sent).toEqual([])
  await tick()
  await tick()
  const levels = { volume: 255, mid: 255 }
  // Takes the first frame out of the list, so the closing frame is found at index 1 below.
  expect(sent.splice(0, 1)).toMatchObject([{ frameSequence: 1, visualSequence: 1, ...levels }])
  expect(sent).toMatchObject([{ frameSequence: 2, visualSequence: 1, gateOpen: true, ...levels }])

  await session.stop()
  // The closing frame takes the next number and keeps the visual sequence of the last analysis,
  // which is cleared only after this frame is sent.
  expect(sent[1]).toEqual({
    ...{ frameSequence: 3, visualSequence: 1, gateOpen: false },
    ...{ volume: 0, bass: 0, mid: 0, high: 0, visualConfidence: 0 },
  })
  expect(session.snapshot).toMatchObject({ state: 'idle', latestAnalysis: null })
  expect(phone.isOpen()).toBe(false)

  await session.start()
  await session.handlePageLeft()
  // Nothing was heard in this stream, so the visual sequence is 0, while the frame number goes on
  // from 3.
  expect(sent[2]).toMatchObject({ frameSequence: 4, visualSequence: 0, gateOpen: false })
  const onceStreamed = ['requestingPermission', 'streaming', 'stopping', 'idle']
  expect(states).toEqual(['idle', ...onceStreamed, ...onceStreamed])
})

test('over a slow link one frame is under way and only the newest waits', async () => {
  const { phone, light, sent, session } = prepare()
  let arrive = () => {}
  light.pushMusicFeatures = async (frame) => {
    // Noted when a push begins, not when it arrives, so `sent` includes the frame under way.
    sent.push(frame)
    await new Promise<void>((resolve) => {
      arrive = resolve
    })
  }
  await session.start()
  // Frame 0 goes out in the first round and stays under way. Frames 1 to 4 each replace the one
  // waiting before them, so only 4 is left.
  for (let count = 0; count < 5; count++) {
    phone.hear()
    await tick()
  }
  expect(sent.map(({ frameSequence }) => frameSequence)).toEqual([0])
  arrive()
  await tick()
  expect(sent.map(({ frameSequence }) => frameSequence)).toEqual([0, 4])

  // The end waits for frame 4 to arrive before it sends the closing frame, which then needs an
  // `arrive` of its own. The tick between the two calls lets that second push begin; without it,
  // `arrive` would still belong to frame 4.
  const stopped = session.stop()
  await tick()
  expect(sent).toHaveLength(2)
  arrive()
  await tick()
  arrive()
  await stopped
  expect(sent[2]).toMatchObject({ frameSequence: 5, gateOpen: false })
})

test('a stop doesn’t wait for the permission dialog, and the next start gets the microphone', async () => {
  const { phone, sent, session } = prepare({ isPermitted: false })
  const first = session.start()
  await tick()
  await session.stop()
  expect(session.snapshot.state).toBe('idle')
  expect(sent).toMatchObject([{ gateOpen: false }])

  // This start queues behind the first, which still waits for its answer. Only when that one is
  // over does it ask for itself, hence two answers.
  const second = session.start()
  await tick()
  phone.answer('granted')
  await first
  await tick()
  phone.answer('granted')
  await second
  expect(session.snapshot.state).toBe('streaming')
  phone.hear()
  await tick()
  expect(sent.at(-1)).toMatchObject({ gateOpen: true })
})

test('a start that was stopped leaves no microphone open', async () => {
  const { phone, session } = prepare({ isPermitted: false })
  const started = session.start()
  await tick()
  await session.stop()
  phone.answer('granted')
  await started
  // The permission came after the stop had raised the operation number, so the start closes the
  // microphone again instead of streaming.
  expect(session.snapshot.state).toBe('idle')
  expect(phone.isOpen()).toBe(false)
})

test.each([
  { answer: 'denied', permanentlyDenied: false, text: 'light.micNeeded' },
  { answer: 'never_ask_again', permanentlyDenied: true, text: 'light.micDeniedForever' },
] as const)('a permission that is $answer', async ({ answer, permanentlyDenied, text }) => {
  const { phone, session, states } = prepare({ isPermitted: false })
  const started = session.start()
  await tick()
  phone.answer(answer)
  await started
  expect(session.snapshot).toMatchObject({
    ...{ state: 'permissionDenied', permanentlyDenied },
    errorMessage: tx(text),
  })
  // A denied session isn't at rest, so a stop runs the whole end and clears the error with it.
  await session.stop()
  expect(session.snapshot).toMatchObject({ state: 'idle', permanentlyDenied: false, errorMessage: null })
  expect(states.slice(-3)).toEqual(['permissionDenied', 'stopping', 'idle'])
})

test('what goes wrong while it plays ends the music, and the light is told', async () => {
  // Each key is the error message that its cause must lead to.
  const faults = {
    garden_audio_capture_format_mismatch: ({ phone }) =>
      phone.hear(1, { ...musicFormat, sampleRate: 44_100 }),
    'capture_interrupted:phone call': ({ phone }) => phone.interrupt(),
    orvoble_session_closed({ phone, light, sent }) {
      const push = light.pushMusicFeatures
      light.pushMusicFeatures = async () => {
        // Only the first push fails. The recording one is put back so that the closing frame can
        // be seen.
        light.pushMusicFeatures = push
        throw new Error('orvoble_session_closed')
      }
      phone.hear()
      expect(sent).toEqual([])
    },
  } satisfies Record<string, (around: ReturnType<typeof prepare>) => void>

  for (const [errorMessage, cause] of Object.entries(faults)) {
    const around = prepare()
    const { phone, sent, session, states } = around
    await session.start()
    cause(around)
    await tick()
    expect(session.snapshot).toMatchObject({ state: 'error', errorMessage, latestAnalysis: null })
    expect(states.at(-2)).toBe('stopping')
    expect(sent).toMatchObject([{ gateOpen: false }])
    expect(phone.isOpen()).toBe(false)
    // An error state doesn't count as busy, so the same session can start again.
    await session.retryAfterPermissionChange()
    expect(session.isStreaming).toBe(true)
  }
})

test('music from the phone needs its user in the app', async () => {
  const { phone, sent, session } = prepare()
  appState.change('background')
  await session.start()
  expect(session.snapshot).toMatchObject({
    state: 'error',
    errorMessage: tx('light.phoneMicForeground'),
  })

  appState.change('active')
  await session.start()
  // Anything but "active" ends the music, not just the background.
  appState.change('inactive')
  await tick()
  expect(session.snapshot.state).toBe('idle')
  expect(phone.isOpen()).toBe(false)
  // The refused start never streamed and sent nothing; the one frame closes the second stream.
  expect(sent).toHaveLength(1)
})

test('a light that is gone is told nothing, and an ended session does nothing more', async () => {
  const { phone, sent, session, states } = prepare()
  await session.start()
  await session.handleDisconnected()
  expect(sent).toEqual([])
  await session.start()
  // Disposing stops the stream first, so the light still gets its closing frame.
  await session.dispose()
  expect(sent).toHaveLength(1)
  const shown = states.length
  await session.start()
  expect(states).toHaveLength(shown)
  expect(phone.isOpen()).toBe(false)
})

test('a microphone that can’t be opened, or isn’t there, is an error', async () => {
  const { phone, session } = prepare()
  phone.failToStart('microphone_busy')
  await session.start()
  expect(session.snapshot).toMatchObject({ state: 'error', errorMessage: 'microphone_busy' })

  const withoutMicrophone = new PhoneMusicSession({
    sink: { pushMusicFeatures() {} },
    capture: new NativePhoneMicrophoneCapture(null),
  })
  await withoutMicrophone.start()
  expect(withoutMicrophone.snapshot.errorMessage).toBe('garden_audio_capture_unavailable')
  expect(() => new PhoneMusicSession({ sink: { pushMusicFeatures() {} }, sendIntervalMs: 0 })).toThrow(
    RangeError,
  )
})
