/*
 * Checks the settings of a light against a fake hub, and the palette functions and the news that a
 * light tells on their own. `openSettings` records each command in `sent` and leaves it unanswered
 * until the test calls `answer`, so a test can make changes while a command is under way. Configs
 * are kept by light id outside the settings object, which is why each call takes a fresh id.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { CommandReceipt } from '../../../device-control'
import { initI18nForTests, tx } from '../../../i18n'
import { appState } from '../../../platform/app-state.node'
import { askForMusic, DEFAULT_MUSIC_CONFIG, musicConfigForDevice, newsOfMusic } from '../music-config'
import {
  chosenColor,
  paletteChange,
  paletteView,
  whiteOfPercent,
  whitePercent,
  withAnotherColor,
  withChosenColorChanged,
  withChosenColorMoved,
  withoutChosenColor,
} from './music-palette'
import { createMusicSettings } from './music-settings'

// The tests compare failure messages with `tx`, so the texts must be there first.
beforeAll(() => initI18nForTests())
// The settings show themselves busy by a timer of 300 ms, which the tests step by hand instead of
// waiting.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

let lightCount = 0

/** A light that answers when the test says so. */
function openSettings({ heardBy }: { heardBy?: 'phone' } = {}) {
  const lightId = `light ${++lightCount}`
  const sent: Record<string, unknown>[] = []
  const answers: ((receipt: Partial<CommandReceipt>) => void)[] = []
  const failures: string[] = []
  const settings = createMusicSettings({
    lightId,
    hub: {
      // Holds just the two fields that the settings read, hence the cast. Without `heardBy` there
      // is no session, and the settings take the light itself as the listener.
      getLightSession: () =>
        (heardBy && {
          snapshot: { musicState: { active: true, config: { inputSource: heardBy } } },
        }) as never,
      execute(_target, _action, parameters) {
        // Recorded before the promise is made, so a test sees the command while it is still open.
        sent.push(parameters)
        // An answer counts as confirmed unless the test overrides the status.
        return new Promise((resolve) =>
          answers.push((receipt) =>
            resolve({ operationId: '', route: 'ble', status: 'confirmed', ...receipt }),
          ),
        )
      },
    },
    // The user counts as still here throughout, so no failure is held back.
    keepWatch: () => () => true,
    reportFailure: (error) => void failures.push(String(error)),
  })
  return {
    lightId,
    sent,
    failures,
    settings,
    // Answers the oldest open command. Advancing by 0 ms lets the waiting promises go on, so a
    // follow-up command is already in `sent` when this returns.
    async answer(receipt: Partial<CommandReceipt> = {}) {
      answers.shift()?.(receipt)
      await vi.advanceTimersByTimeAsync(0)
    },
  }
}

test('a change switches the music on with it; of a slider’s way the last value arrives', async () => {
  const { sent, settings, lightId, answer } = openSettings()
  settings.change({ effect: 'spectrum' })
  expect(sent).toMatchObject([{ enabled: true, effect: 'spectrum' }])
  // Three changes while the first command is open: they are saved, but `sent` stays at one.
  for (const white of [10, 20, 30]) {
    settings.change(paletteChange({ colors: [{ red: 1, green: 2, blue: 3, white }], index: 0 }))
  }
  expect(sent).toHaveLength(1)
  // 400 ms is past the 300 ms after which a wait is shown.
  await vi.advanceTimersByTimeAsync(400)
  expect(settings.store.getState().isBusy).toBe(true)
  await answer()
  expect(sent).toHaveLength(2)
  // The light gets white mixed into each channel: 1 + 30, 2 + 30 and 3 + 30. The stored config
  // keeps white apart, as the last line of the test shows.
  const played = { red: 31, green: 32, blue: 33 }
  expect(sent[1]).toMatchObject({ colorMode: 'manual', colors: [played], color: played })
  await answer()
  expect(sent).toHaveLength(2)
  expect(settings.store.getState().isBusy).toBe(false)
  expect(musicConfigForDevice(lightId)).toMatchObject({ effect: 'spectrum', color: { white: 30 } })
})

test('a phone that was locked doesn’t call the light back to its music with a change that still waits', async () => {
  // The app state is shared between tests, so it must be put back even if an expectation fails.
  onTestFinished(() => appState.change('active'))
  const { sent, settings, lightId, answer } = openSettings({ heardBy: 'phone' })
  settings.change({ effect: 'spectrum' })
  settings.change({ direction: 'left' })
  // 'left' is still waiting for the first answer. When its turn comes the app is in the background
  // and the phone is the listener, so it is saved but not sent.
  appState.change('background')
  await answer()
  expect(sent).toMatchObject([{ effect: 'spectrum', source: 'phone-microphone' }])
  expect(musicConfigForDevice(lightId).direction).toBe('left')
  appState.change('active')
  settings.change({ direction: 'right' })
  expect(sent[1]).toMatchObject({ direction: 'right' })
})

test('what the light doesn’t confirm is told, and stays chosen', async () => {
  const { failures, settings, lightId, answer } = openSettings()
  // No command is confirmed in this test, and the choice stays. The test of a refused change
  // confirms one first, and there the played config comes back.
  settings.change({ direction: 'left' })
  await answer({ status: 'ambiguous' })
  settings.change({ direction: 'right' })
  await answer({ status: 'failed', errorMessage: 'ble_not_connected' })
  // 'ambiguous' came without a message and gets the fallback text; 'failed' brings its own.
  expect(failures).toEqual([`Error: ${tx('light.music.unconfirmed')}`, 'Error: ble_not_connected'])
  expect(musicConfigForDevice(lightId).direction).toBe('right')
})

test('a light tells only what somebody else has changed since it told last', async () => {
  // The order of the calls counts, as each is compared with what was known before: first
  // everything is news, then nothing, then the intensity alone.
  const told = { effect: 'rhythm', sensitivity: 70, intensity: 85 } as const
  expect(newsOfMusic('pond', told)).toEqual(told)
  expect(newsOfMusic('pond', told)).toEqual({})
  expect(newsOfMusic('pond', { ...told, intensity: 10 })).toEqual({ intensity: 10 })
  await askForMusic('pond', { ...DEFAULT_MUSIC_CONFIG, sensitivity: 30 }, async () => {
    // The light repeats what the running command has just asked for, so 30 is no news, neither now
    // nor after the confirmation. Going back to 70 is.
    expect(newsOfMusic('pond', { ...told, sensitivity: 30 })).toEqual({})
    return { operationId: '', route: 'ble', status: 'confirmed' }
  })
  expect(newsOfMusic('pond', { ...told, sensitivity: 30 })).toEqual({})
  expect(newsOfMusic('pond', told)).toEqual({ sensitivity: 70 })
})

test('a change that the light refuses goes back while music plays', async () => {
  const { failures, settings, lightId, answer } = openSettings()
  settings.change({ direction: 'left', colors: [{ red: 255, green: 0, blue: 0, white: 90 }] })
  await answer()
  // Taken after the confirmation, so this is what the light plays and what the refused 'right'
  // must fall back to.
  const { config } = settings.store.getState()
  settings.change({ direction: 'right' })
  await answer({ status: 'failed', errorMessage: 'ble_not_connected' })
  expect(failures).toEqual(['Error: ble_not_connected'])
  expect(settings.store.getState().config).toEqual(config)
  expect(musicConfigForDevice(lightId)).toEqual(config)
})

test('the palette keeps a colour chosen, whatever happens to it', () => {
  // 99 is cut to the last place: 6 among seven colours. Adding one chooses place 7, and removing
  // that gives min(7, 8 - 2) = 6, the view from before.
  const view = paletteView(DEFAULT_MUSIC_CONFIG, 99)
  expect(view.index).toBe(6)
  const more = withAnotherColor(view)
  expect(more).toMatchObject({ index: 7, colors: { length: 8 } })
  expect(chosenColor(more)).toEqual(chosenColor(view))
  expect(withoutChosenColor(more)).toEqual(view)

  const [first, second] = view.colors
  const moved = withChosenColorMoved({ ...view, index: 0 }, 1)
  expect(moved.colors.slice(0, 2)).toEqual([second, first])
  expect(withChosenColorMoved(moved, -1)).toEqual({ ...view, index: 0 })
  // The choice moved along with its colour, so the change reaches `first`, now at place 1, while
  // `color` follows place 0, which is `second`.
  const whiter = withChosenColorChanged(moved, { white: 9 })
  expect(whiter.colors[1]).toEqual({ ...first, white: 9 })
  expect(paletteChange(whiter)).toMatchObject({ colorMode: 'manual', color: second })
  expect(paletteView({ ...DEFAULT_MUSIC_CONFIG, colors: [] }, 3)).toEqual({
    ...{ index: 0, colors: [DEFAULT_MUSIC_CONFIG.color] },
  })
})

// 128 / 255 is 50.2 percent and rounds to 50; back again, 127.5 rounds up to 128.
test('white in percent', () => {
  expect(whitePercent({ red: 0, green: 0, blue: 0, white: 128 })).toBe(50)
  expect(whiteOfPercent(50)).toBe(128)
})
