/*
 * Runs the control of one light against a simulated garden with a strip, a radio and a cloud, and
 * compares what the control shows with what the strip or the cloud ends up holding. openLight
 * builds that world, opens and focuses a control and lets it settle. A test then calls an action,
 * usually through finished, moves the fake clock with pass and reads both sides. Near and far
 * tests share much of their code: with the radio off, commands go through the cloud, so the
 * cloud's state is checked in place of the strip's. Messages to the user end up in two lists,
 * failures and notes.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { LightState } from '../../../../dev/cloud/devices/devices'
import { ask } from '../../../../dev/cloud/garden.fixture'
import { CorvaneError } from '../../../cloud'
import type { Wished } from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import {
  type BuiltInRecipe,
  LIGHT_SCENE_CATALOG,
  type LightSceneCatalogEntry,
  OrvoBleStatus,
  recipeTemplateForBuiltinSceneId,
} from '../../../light-protocol'
import { appState } from '../../../platform/app-state.node'
import { createKeyValueStorage } from '../../../platform/key-value.node'
import { wait } from '../../../platform/wait'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import type { StripShow } from '../../../simulator/light-strip/light-strip-state'
import { tellTakenCommand } from '../../light-controls/taken-commands'
import { DAILY_LIGHT_PRESETS, type DailyLightPreset } from '../daily-presets'
import { lightUpGroup } from '../groups/light-up-group'
import type { PhoneMusicSessionSnapshot } from '../music/phone-music-session'
import type { LightMusicConfig } from '../music-config'
import { createLightControl, type LightControl } from './light-control'
import type { PhoneMusic } from './music-control'
import { isShownOn, shownColor, shownDailyPreset, shownScene } from './shown-effect'

/**
 * The asynchronous form also runs promise callbacks between the timers, so a chain of timer, await
 * and next timer gets through in one call. It moves vitest's fake clock, so no real time goes by.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const blue = { red: 78, green: 145, blue: 220 }

/**
 * The cast hides that find may return undefined. A key that isn't in the catalogue therefore fails
 * later, where the entry's descriptor is read, and not here.
 */
const scene = (key: string) =>
  LIGHT_SCENE_CATALOG.find((entry) => entry.key === key) as LightSceneCatalogEntry
const preset = (id: string) => DAILY_LIGHT_PRESETS.find((entry) => entry.id === id) as DailyLightPreset
/**
 * The show that a strip holds while it plays a built-in scene. It serves both ways: given to
 * useRemote to put the strip into that scene, and compared with strip.state to see that a command
 * got there.
 */
const showOf = (key: string) =>
  ({
    kind: 'recipe',
    recipe: recipeTemplateForBuiltinSceneId(scene(key).descriptor.sceneId)?.recipe,
  }) as StripShow

/**
 * With isNear false the radio is off when the control is created, which leaves the cloud as the
 * only way. What prepare does comes after the strip was added and before the control exists, so
 * the control meets it as something that was already so.
 */
type Options = { isNear?: boolean; prepare?: (garden: Awaited<ReturnType<typeof hubGarden>>) => void }

/** The screen of a strip that was added before, as it is a few seconds after it was opened. */
async function openLight({ isNear = true, prepare }: Options = {}) {
  const garden = await hubGarden()
  const app = await garden.openApp()
  const { id: lightId } = await app.addStrip()
  const { strip, radio } = garden
  // Drops the link before the screen exists, so that the control under test has to make its own
  // connection and take the strip's state from it.
  await finished(app.hub.disconnectDevice(lightId))
  prepare?.(garden)
  if (!isNear) radio.setState('PoweredOff')

  // What reportError was told, as "title: message". Tests compare these texts in full or in part,
  // and an empty list proves that the user saw no error.
  const failures: string[] = []
  const notes: string[] = []
  const phone = simulatedPhoneMusic()
  const role = createStore(() => ({ canControl: true }))
  // Read by what keepWatch returns at the moment when it's asked, not when the watch began. So
  // work that started on an open page learns after close that the page is gone.
  let isOpen = true
  // Tests call this again to play a user who comes back. The new control shares the hub, the
  // sessions, the phone and the role with the first one, and also isOpen: once close was called,
  // keepWatch answers false for the later control too.
  const createControl = () =>
    createLightControl({
      lightId,
      hub: { getState: app.get, subscribe: app.subscribe } as never,
      sessions: app.runtimeStore,
      garden: role,
      notify: (text) => void notes.push(text),
      // Uses the fallback only where there is no message of its own, the same for near and far
      // failures. An expectation on the whole text therefore has to contain the title, a colon and
      // a space.
      reportError: (_, options) =>
        void failures.push(`${options?.title}: ${options?.message ?? options?.fallbackMessage}`),
      // The outer function begins a watch, the inner one is its answer. The watch on the garden
      // answers true throughout, since no test here changes to another garden.
      keepWatch: () => () => isOpen,
      watchGarden: () => () => true,
      openPhoneMusic: phone.open,
      storage: createKeyValueStorage(),
    })
  const control = createControl()
  const end = control.open()
  // isOpen goes first, so that whatever end sets going already finds the page closed.
  const close = () => {
    isOpen = false
    end()
  }
  // Leaving and closing are kept apart: leave only takes the screen from the front, close ends the
  // control. Tests call one or both, in the order of a user who goes away.
  const leave = control.focus()
  // This also runs after tests that have left or closed by themselves, so both have to bear being
  // called twice.
  onTestFinished(() => {
    leave()
    close()
  })
  // Long enough for the automatic connection or the first answer of the cloud. Without it a test
  // would act on a control that knows nothing yet of the light, and its first togglePower could go
  // the wrong way.
  await pass(4_000)
  return {
    ...garden,
    world: garden.backend.world,
    hub: app.get,
    strip,
    control,
    createControl,
    close,
    leave,
    failures,
    notes,
    phone,
    role,
    see: control.store.getState,
  }
}

/**
 * Plays the phone's microphone session without any sound. Each change of state goes through
 * become, which writes it down in calls, replaces the snapshot and tells the listener. A test
 * reads the order in calls: ['streaming', 'idle'] means that listening began once and ended once.
 */
function simulatedPhoneMusic() {
  const calls: string[] = []
  let snapshot: PhoneMusicSessionSnapshot = {
    state: 'idle',
    latestAnalysis: null,
    errorMessage: null,
    permanentlyDenied: false,
    sensitivity: 70,
  }
  // There is room for one listener, and a later subscription takes the place of an earlier one.
  // Until somebody subscribes, a change of state is heard by nobody and does no harm.
  let listener = (_: PhoneMusicSessionSnapshot) => {}
  // Returns a function instead of acting at once, so that the same helper can be a method of the
  // music below and can also be fired by a test, as in phone.become('idle')(), for a phone that
  // stops by itself.
  const become = (state: PhoneMusicSessionSnapshot['state']) => async () => {
    calls.push(state)
    // A new object each time: whoever compares with the snapshot it was given before sees that
    // something has changed.
    snapshot = { ...snapshot, state }
    listener(snapshot)
  }
  // Tests replace single methods of this object to make the phone slow or deaf. That works because
  // open hands out this very object and not a copy.
  const music: PhoneMusic = {
    // Has to be a getter, because the variable is given a new object with each change. A plain
    // property would go on showing the idle snapshot from the start.
    get snapshot() {
      return snapshot
    },
    // The returned function doesn't unsubscribe, so the last listener goes on hearing of changes
    // after its owner has let go. The control has to bear that.
    subscribe(tell) {
      listener = tell
      return () => {}
    },
    setSensitivity() {},
    start: become('streaming'),
    stop: become('idle'),
    handlePageLeft: become('idle'),
    handleDisconnected: become('idle'),
    openSettings: async () => {},
    dispose: become('idle'),
  }
  // Lets the phone hear one piece of sound. It isn't a change of state, so it leaves no entry in
  // calls.
  function hear(volume: number) {
    const levels = { volume, bass: 0, mid: 0, high: 0, visualConfidence: 0 }
    snapshot = { ...snapshot, latestAnalysis: { ...levels, gateOpen: true, visualSequence: 0 } }
    listener(snapshot)
  }
  return { calls, open: () => music, music, become, hear }
}

/** What the cloud knows of the strip. */
const cloudStateOf = ({ world }: Pick<Awaited<ReturnType<typeof openLight>>, 'world'>) =>
  world.devices.find(({ thingId }) => thingId === 'thing-strip-2')?.state as LightState | undefined

/** Whether the cloud was asked to switch anything off. */
const wasSwitchedOff = ({ world }: Pick<Awaited<ReturnType<typeof openLight>>, 'world'>) =>
  world.commands.some(({ changes }) => changes.some(({ state }) => 'on' in state && state.on === false))

describe('a strip beside the phone', () => {
  test('is connected by its screen, which then shows what it plays', async () => {
    // The strip was last changed by a remote control, so neither the app nor the cloud has chosen
    // this effect. Level 127 out of 254 is 50 percent, since a percent is 2.54 levels.
    const { see } = await openLight({
      prepare: ({ strip }) => strip.useRemote({ isOn: true, level: 127, show: showOf('aurora') }),
    })
    expect(see().light.isReady).toBe(true)
    expect(shownScene(see())?.key).toBe('aurora')
    expect(see().brightness).toBe(50)
  })

  test('comes back on with the effect, the white or the colour that it had', async () => {
    const { control, strip, see } = await openLight()
    await finished(control.applyScene(scene('fire')))
    await finished(control.togglePower())
    expect([strip.state.isOn, isShownOn(see())]).toEqual([false, false])
    // Collects the scenes that were shown on the way, not just the last one. A moment without a
    // scene while the light comes on would add undefined to the set, and the expectation of
    // ['fire'] alone would fail.
    const names = new Set<string | undefined>()
    onTestFinished(control.store.subscribe((state) => names.add(shownScene(state)?.key)))
    await finished(control.togglePower())
    await pass(100)
    expect(strip.state).toMatchObject({ isOn: true, show: showOf('fire') })
    expect([...names]).toEqual(['fire'])
    // Off and on again with another effect, both from elsewhere: what the strip reports has to win
    // over the scene that the control remembers from its own command.
    strip.useRemote({ isOn: false })
    strip.useRemote({ isOn: true, show: showOf('aurora') })
    await pass(100)
    expect(shownScene(see())?.key).toBe('aurora')
    strip.useRemote({ show: showOf('fire') })
    await pass(100)
    expect(shownScene(see())?.key).toBe('fire')

    // White of 200 mireds, which is 5,000 kelvin. Switching on must send no colour after the power
    // here, or the strip would leave its temperature mode.
    strip.useRemote({ show: null, colorMode: 'temperature', mireds: 200, isOn: false })
    await pass(100)
    await finished(control.togglePower())
    expect(strip.state).toMatchObject({ isOn: true, colorMode: 'temperature', mireds: 200 })

    // The counterpart to the white above: a plain colour has to be there again after off and on,
    // and powerOnWithColor sends the known colour for lights that would forget it.
    await finished(control.pickColor(blue))
    const { hue } = strip.state
    await finished(control.togglePower())
    await finished(control.togglePower())
    expect(strip.state).toMatchObject({ isOn: true, colorMode: 'hueSaturation', hue })
  })

  test.each(DAILY_LIGHT_PRESETS)(
    'shows the preset $id, also after the strip has told its own colour',
    async (one) => {
      const { control, strip, see } = await openLight()
      await finished(control.applyDailyPreset(one))
      expect(strip.state).toMatchObject({ isOn: true, level: Math.round(one.brightness * 2.54) })
      // Off and on makes the strip report its state. The colour that it tells may differ a little
      // from the preset's after the conversion to levels, and the preset has to be recognised all
      // the same.
      await finished(control.togglePower())
      await finished(control.togglePower())
      expect(shownDailyPreset(see())?.id).toBe(one.id)

      // Ten percent less with the same colour is no longer the preset, since its brightness is
      // part of it.
      await finished(control.releaseBrightness(one.brightness - 10))
      expect(shownDailyPreset(see())).toBeNull()
    },
  )

  test('no longer shows a preset once it plays another effect, until it gets that preset again', async () => {
    const { control, strip, radio, see } = await openLight()
    await finished(control.applyDailyPreset(preset('dinner')))
    const { level } = strip.state
    const own = recipeTemplateForBuiltinSceneId(scene('fire').descriptor.sceneId)?.recipe as BuiltInRecipe
    // The fire recipe with another speed: close to a scene of the catalogue, but not one of them.
    // The strip also keeps the preset's level, so the brightness can't be the reason why the
    // preset isn't shown.
    const units = own.units.map((unit) => ({ ...unit, speed: 11 }))
    strip.useRemote({ show: { kind: 'recipe', recipe: { ...own, units } }, level })
    await pass(1_000)
    expect([shownScene(see()), shownDailyPreset(see())]).toEqual([null, null])

    await finished(control.applyScene(scene('fire')))
    // Sends the second round through the cloud. The preset has to be shown again there too,
    // although the effect chosen in between was a scene.
    radio.setState('PoweredOff')
    await pass(1_000)
    await finished(control.applyDailyPreset(preset('dinner')))
    expect([see().lastRoute, shownDailyPreset(see())?.id]).toEqual(['cloud', 'dinner'])
  })

  test('still shows what it plays when it refuses an effect while another page stands before its own', async () => {
    const { control, strip, see, leave, failures } = await openLight()
    await finished(control.applyScene(scene('fire')))
    strip.refuse(OrvoBleStatus.busy)
    // The command is under way when the screen leaves the front. Its refusal then arrives at a
    // blurred control, which still has to go back from aurora to fire and report the one failure.
    const work = control.applyScene(scene('aurora'))
    leave()
    await finished(work)
    // focus acts at once and returns the function that leaves again. So this line brings the
    // screen back now and puts off only the leaving until the test is over.
    onTestFinished(control.focus())
    expect([shownScene(see())?.key, failures.length]).toEqual(['fire', 1])
  })

  test('goes on to the end of a preset when the user leaves at once', async () => {
    const { control, strip, leave, close } = await openLight()
    // Not awaited, so that the user is gone before the strip has got anything. A preset takes
    // several commands, brightness before colour, and stopping between them would leave the light
    // half changed. Level 140 is 55 percent.
    const work = control.applyDailyPreset(preset('dinner'))
    leave()
    close()
    await finished(work)
    expect(strip.state).toMatchObject({ isOn: true, level: 140 })
  })

  test.each([
    ['power', (control: LightControl) => control.togglePower()],
    ['preset', (control: LightControl) => control.applyDailyPreset(preset('dinner'))],
  ])('that doesn’t take its %s is named, also to whoever has left its page', async (_, tap) => {
    const { control, strip, switches, leave, close, failures } = await openLight()
    // Both ways are cut: the strip doesn't answer over Bluetooth and the cloud's requests are
    // dropped. With one of them left, the command might still get through and there would be no
    // failure to report.
    strip.goSilent()
    switches.faults.set('*', 'dropped')
    const work = tap(control)
    leave()
    close()
    await finished(work)
    // The expected text stops before the apostrophe, so it doesn't depend on which kind the
    // message uses. Exactly one failure is allowed, also for the preset, which sends more than one
    // command.
    expect(failures).toEqual([expect.stringContaining('“Hedge” didn')])
  })

  test('that is only known to be on isn’t said to play an effect that got lost', async () => {
    const { control, see, strip, failures, switches } = await openLight()
    await finished(control.pickColor(blue))
    switches.faults.set('*', 'dropped')
    // The strip doesn't get the requests for ten seconds and then recovers. After that it can tell
    // that it's on, which must not be taken as proof that the scene has arrived.
    strip.loseRequests()
    setTimeout(() => strip.recover(), 10_000)
    await finished(control.applyScene(scene('fire')))
    expect([strip.state.show, shownScene(see()), failures.length]).toEqual([null, null, 1])
  })

  test('plays what was chosen last, and nobody hears of what was overtaken', async () => {
    const { control, strip, see, failures } = await openLight()
    // All three start without a pause, so each overtakes the one before it while that one is still
    // waiting.
    const works = [
      control.applyDailyPreset(preset('dinner')),
      control.pickColor(blue),
      control.applyScene(scene('ocean_waves')),
    ]
    // Checked before anything is awaited. It holds only as long as an action publishes its choice
    // in the same turn in which it was called, so an await placed before that step breaks it.
    expect(shownScene(see())?.key).toBe('ocean_waves')
    await finished(Promise.all(works))
    expect(strip.state.show).toEqual(showOf('ocean_waves'))
    // The overtaken choices end in an error inside, but choose passes on only the error of the
    // newest one. That's why the list of failures stays empty.
    expect([shownScene(see())?.key, see().isSelecting, failures]).toEqual(['ocean_waves', false, []])
  })

  test('hears of a dragged brightness in a pause and at the end', async () => {
    const { control, strip, see } = await openLight()
    const before = strip.state.level
    // 100 ms between two moves is less than the pause of 120 ms, so each move clears the timer of
    // the one before. The slider follows the finger, and the strip keeps its level for the whole
    // drag.
    for (let percent = 90; percent > 40; percent -= 10) {
      control.slideBrightness(percent)
      await pass(100)
      expect([see().brightness, strip.state.level]).toEqual([percent, before])
    }
    // The finger rests at 50 now. The timer runs out and the strip gets 50 × 2.54 = 127.
    await pass(200)
    expect(strip.state.level).toBe(127)
    // The release comes before the pause is over and clears its timer. The strip gets 20 percent,
    // 50.8 rounded to 51, and 30 mustn't arrive after it.
    control.slideBrightness(30)
    await finished(control.releaseBrightness(20))
    expect([see().brightness, strip.state.level]).toEqual([20, 51])
  })

  test('that is slow gets the first and the last of what a hesitating finger chose', async () => {
    const { control, strip, see } = await openLight()
    await finished(control.togglePower())
    const levels = new Set<number>()
    // Wraps the strip's own write to note the level after each request. The original is called
    // with the strip as its this, because it was taken off the object. A set is enough, as
    // repeated levels say nothing new.
    const { write } = strip
    strip.write = async (...request) => {
      await write.apply(strip, request)
      levels.add(strip.state.level)
    }
    strip.answerAfter(1_000)

    // Here 150 ms is longer than the pause, so each value is really asked for. The strip needs a
    // second for 40 and the others pile up behind it: 50 and 60 are overtaken, and 70 is sent. In
    // levels that's 102 and 178.
    for (const percent of [40, 50, 60, 70]) {
      control.slideBrightness(percent)
      await pass(150)
    }
    await finished(control.releaseBrightness(70))
    await pass(4_000)
    expect([[...levels], see().brightness]).toEqual([[102, 178], 70])
  })

  test('that a command has connected is shown as it is, although the command fails', async () => {
    const { control, strip, radio, switches, see } = await openLight({ isNear: false })
    await finished(control.togglePower())
    // Changes the strip without the app. Level 127 is 50 percent, so a shown brightness of 50
    // tells that the strip's own snapshot has been taken over when the command connected it.
    strip.useRemote({ isOn: true, level: 127 })
    radio.setState('PoweredOn')
    switches.faults.set('*', 'dropped')
    control.chooseScope('segments')
    control.segments.selectSegment(3, true)
    await finished(control.pickColor(blue))
    expect(see()).toMatchObject({ light: { isReady: true }, brightness: 50 })
    expect(isShownOn(see())).toBe(true)
  })

  test('is still shown on when its link is lost, and found again when the user asks', async () => {
    const { control, radio, switches, see } = await openLight()
    await finished(control.togglePower())
    // The cloud is cut off as well. Nothing can say now whether the light is on, so the control
    // has to stay with what it heard last.
    switches.faults.set('*', 'dropped')
    radio.setState('PoweredOff')
    await pass(1_000)
    expect([see().light.isReady, isShownOn(see())]).toEqual([false, true])

    radio.setState('PoweredOn')
    // Clears the mark of the attempt already made, so that the screen looks for the strip again.
    // The cloud is still cut off, so only Bluetooth can bring the light back.
    control.askCloudAgain()
    await pass(2_000)
    expect(see().light.isReady).toBe(true)
  })

  test('is connected again whenever its link is lost, however long it was away, until its screen is left', async () => {
    const { control, strip, radio, see, leave, failures, notes } = await openLight()
    const isConnected = () => see().light.isReady
    // A single lost link is tried again after a first pause of one second. It's therefore still
    // gone after 100 ms and back within two seconds more.
    strip.loseLink()
    await pass(100)
    expect(isConnected()).toBe(false)
    await pass(2_000)
    expect(isConnected()).toBe(true)

    // The strip is out of reach for ten minutes. The attempts go on all the while, and the page
    // says why nothing happens, but no message pops up: both lists are still empty at the end.
    radio.remove(strip.id)
    await pass(600_000)
    const unreached = tx('light.notFoundNearby', { name: see().light.device?.displayName ?? '' })
    expect(see()).toMatchObject({ light: { isReady: false }, unreached })
    radio.add(strip)
    await pass(90_000)
    expect(see()).toMatchObject({ light: { isReady: true }, unreached: null })
    expect([failures, notes]).toEqual([[], []])

    // A blurred screen stops asking, so the strip stays alone however long it takes. Coming to the
    // front again starts a new attempt.
    leave()
    strip.loseLink()
    await pass(90_000)
    expect(isConnected()).toBe(false)
    control.focus()
    await pass(2_000)
    expect(isConnected()).toBe(true)
  })

  test('is left to others while nobody sees the app, and connected at once when somebody does', async () => {
    const { strip, see } = await openLight()
    // appState is shared by the tests of this file. It's put back even if an expectation fails, or
    // the tests after this one would run in an app that nobody sees.
    onTestFinished(() => appState.change('active'))
    appState.change('background')
    strip.loseLink()
    await pass(90_000)
    expect(see().light.isReady).toBe(false)
    appState.change('active')
    // Half a second is less than the first pause between attempts. The return to the app must not
    // wait for that pause.
    await pass(500)
    expect(see().light.isReady).toBe(true)
  })

  test('is looked for anew when somebody comes back who had left the app over it', async () => {
    // The strip is missing from the start, so the first search is still running when the app is
    // hidden. It then ends as an outdated wish and not as a failure: connectLight shows nothing
    // and forgets that it has tried, which lets the return to the app search afresh.
    const { strip, radio, see } = await openLight({ prepare: ({ radio, strip }) => radio.remove(strip.id) })
    onTestFinished(() => appState.change('active'))
    appState.change('background')
    await pass(100)
    expect(see().unreached).toBeNull()
    radio.add(strip)
    appState.change('active')
    await pass(2_000)
    expect(see().light.isReady).toBe(true)
  })

  test('that goes out of reach during a drag is shown as it was before', async () => {
    const { control, radio, switches, see, failures } = await openLight()
    await finished(control.releaseBrightness(60))
    await finished(control.pickColor(blue))
    // The colour as the control holds it after the strip has taken it. Kept as hue, saturation and
    // value, since that's what the wheel moves during the drag.
    const { hsv } = see()

    control.slideBrightness(30)
    control.moveWheel({ hue: 10, saturation: 1, value: 1 })
    radio.setState('PoweredOff')
    switches.faults.set('*', 'dropped')
    // Both releases fail, each with a message of its own. The drafts of the drag, 30 and then 20
    // percent and two positions of the wheel, have to give way to the last values that the strip
    // took.
    await finished(
      Promise.all([control.releaseBrightness(20), control.releaseWheel({ hue: 5, saturation: 1, value: 1 })]),
    )
    expect(see()).toMatchObject({ brightness: 60, hsv })
    expect(failures).toHaveLength(2)
  })
})

test.each([true, false])(
  'a colour given by numbers has a brightness of its own (beside the phone: %s)',
  async (isNear) => {
    const light = await openLight({
      isNear,
      prepare: ({ strip }) => strip.useRemote({ isOn: true, level: 203, colorMode: 'temperature' }),
    })
    const { control, strip, see } = light
    // The cloud calls the power on, the strip calls it isOn. Giving both the same name lets the
    // expectations below serve near and far.
    const state = () => (isNear ? strip.state : { ...cloudStateOf(light), isOn: cloudStateOf(light)?.on })
    // Full red changes only the colour. The light was white at level 203, which is 80 percent, and
    // stays that bright.
    await finished(control.pickColor({ red: 255, green: 0, blue: 0 }))
    expect([see().colorMode, see().brightness]).toEqual(['rgb', 80])
    const red = { hue: 0, saturation: 254 }

    const numbers = (value: number) => ({ red: value, green: 0, blue: 0 })
    // The numbers count in proportion to the colour and brightness that are shown: 128 of 255 at
    // 80 percent gives 40 percent, level 102. Hue and saturation are those of full red, because
    // the darkness went into the brightness.
    await finished(control.pickColorNumbers(numbers(128)))
    expect([see().color, see().brightness]).toEqual([numbers(128), 40])
    expect(state()).toMatchObject({ ...red, level: 102 })
    // Black comes out as brightness 0, which isn't sent as a level. It switches the light off
    // instead, and the shown colour and its 40 percent stay as they were.
    await finished(control.pickColorNumbers(numbers(0)))
    expect([state().isOn, isShownOn(see())]).toEqual([false, false])
    // Measured against the dark red that is still shown, 255 / 128 × 40 gives 79.7, so 80 percent
    // and level 203 again. The light also comes back on with it.
    await finished(control.pickColorNumbers(numbers(255)))
    expect(state()).toMatchObject({ ...red, isOn: true, level: 203 })
  },
)

test.each([true, false])(
  'a light still shows its preset or its scene to whoever comes back (beside the phone: %s)',
  async (isNear) => {
    const { control, createControl } = await openLight({ isNear })
    // Opens a second control beside the first and asks it what it shows. toEqual passes over
    // properties that are undefined, so an effect with just a preset demands that no scene is
    // shown, and the other way round.
    async function expectAfterReturn(effect: { presetId?: string; sceneKey?: string }) {
      const { open, focus, store } = createControl()
      const close = open()
      const leave = focus()
      // With fake timers waitFor moves the clock on between its checks, so the new control gets
      // the time for its connection or for the cloud's answer.
      await vi.waitFor(() =>
        expect({
          presetId: shownDailyPreset(store.getState())?.id,
          sceneKey: shownScene(store.getState())?.key,
        }).toEqual(effect),
      )
      leave()
      close()
    }
    for (const one of DAILY_LIGHT_PRESETS) {
      await finished(control.applyDailyPreset(one))
      await expectAfterReturn({ presetId: one.id })
    }
    for (const one of LIGHT_SCENE_CATALOG) {
      await finished(control.applyScene(one))
      await expectAfterReturn({ sceneKey: one.key })
    }
  },
)

describe('segments', () => {
  // The indexes of the segments that have a colour in the preview, in the order in which they were
  // painted.
  const painted = (see: () => { preview: ReadonlyMap<number, string> }) => [...see().preview.keys()]

  test('are painted in one go for all that a finger did meanwhile', async () => {
    const { control, strip } = await openLight()
    const { segments } = control
    const see = segments.store.getState
    control.chooseScope('segments')
    segments.selectSegmentPattern('first')
    const first = control.pickColor(blue)
    for (const index of [40, 41, 42]) {
      segments.selectSegmentPattern('clear')
      segments.selectSegment(index, true)
      // The blue part differs from segment to segment. With one colour for all, 40 to 42 could end
      // up as a single range and the expectation of three would fail.
      void control.pickColor({ red: 255, green: 0, blue: index })
    }
    expect(see().syncState).toBe('syncing')
    // Waiting for the first call is enough: it ends only after the choices made meanwhile were
    // painted too. That gives 25 segments of the pattern and 3 single ones, 28 in all.
    await finished(first)
    expect(see().syncState).toBe('idle')
    expect(painted(see)).toHaveLength(28)
    expect(strip.state.show).toMatchObject({
      kind: 'static',
      ranges: [{ start: 0, count: 25 }, { start: 40 }, { start: 41 }, { start: 42 }],
    })
  })

  test('are white where the middle of the wheel is chosen, also after a dark colour', async () => {
    const { control, strip } = await openLight()
    control.chooseScope('segments')
    control.segments.selectSegment(3, true)
    // A blue of 60 has a value of about 0.24 in hue, saturation and value. If the wheel kept it,
    // its middle would give a dark grey. White means saturation 0 at the full brightness of 254.
    await finished(control.pickColor({ red: 0, green: 0, blue: 60 }))
    await finished(control.releaseWheel({ ...control.store.getState().hsv, saturation: 0 }))
    expect(control.segments.store.getState().preview.get(3)).toBe('rgb(255, 255, 255)')
    expect(strip.state.show).toMatchObject({ ranges: [{ color: { value2: 0, brightness: 254 } }] })
  })

  test('keep their colours while others are painted, and while the strip is off', async () => {
    const { control, strip } = await openLight()
    const { segments } = control
    await finished(control.pickColor(blue))
    control.chooseScope('segments')
    for (const index of [3, 7]) {
      segments.selectSegmentPattern('clear')
      segments.selectSegment(index, true)
      await finished(control.pickColor({ red: 255, green: 0, blue: 0 }))
    }
    // toMatchObject wants arrays of the same length. So these are the only two painted ranges: the
    // second segment has joined the first, and the blue of the whole strip isn't listed as a
    // range.
    const painted = { kind: 'static', ranges: [{ start: 3 }, { start: 7 }] }
    expect(strip.state.show).toMatchObject(painted)
    // Coming back on must not send the whole strip's colour, which would paint over the two
    // segments.
    await finished(control.togglePower())
    await finished(control.togglePower())
    expect(strip.state).toMatchObject({ isOn: true, show: painted })
  })

  test('keep the colours that they are shown in when they are dimmed, also those of an earlier visit', async () => {
    const { control, strip } = await openLight()
    const { segments } = control
    control.chooseScope('segments')
    segments.selectSegment(3, true)
    await finished(control.pickColor(blue))
    segments.selectSegmentPattern('clear')
    // Now the picker is at red while segment 3 is blue. If dimming took its colour from the
    // picker, the segment would turn red.
    await finished(control.pickColor({ red: 255, green: 0, blue: 0 }))
    // Forgets what was painted on this visit, as if the segment came from an earlier one. Its
    // colour has to be found in what the segments are shown in.
    segments.store.setState({ paints: new Map() })
    segments.selectSegment(3, true)
    const before = strip.state.show
    await finished(segments.applySegmentBrightness(100))
    expect(strip.state.show).toEqual(before)
  })

  test('of a strip whose length changes on the way are forgotten', async () => {
    const { control, strip, failures } = await openLight()
    const see = control.segments.store.getState
    control.chooseScope('segments')
    control.segments.selectSegment(3, true)
    strip.answerAfter(500)
    const work = control.pickColor(blue)
    // 50 ms into an answer that takes 500: the paint command is under way when the strip's
    // revision changes. Its result belongs to segments that no longer exist, so it's neither kept
    // in the preview nor reported as a failure.
    await pass(50)
    control.store.setState({ can: { ...control.store.getState().can, previewRevision: 9 } })
    control.segments.followStrip()
    await finished(work)
    expect([see().syncState, painted(see), failures]).toEqual(['idle', [], []])
  })
})

describe('music', () => {
  test('from the phone ends when the user goes, music that the light hears itself plays on', async () => {
    const { control, strip, phone, close } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    expect(phone.calls).toEqual(['streaming'])
    expect(control.music.store.getState()).toMatchObject({ isActive: true, phone: { state: 'streaming' } })
    // Music from the phone needs the page, so leaving stops the microphone and clears the show.
    // For the strip's own microphone further down, neither leave nor close may touch the show.
    control.music.leave()
    await pass(1_000)
    expect([phone.calls, strip.state.show]).toEqual([['streaming', 'idle'], null])

    control.music.changeConfig({ inputSource: 'device', intensity: 40 })
    await finished(control.music.startMusic())
    control.music.leave()
    close()
    await pass(1_000)
    expect(strip.state.show).toMatchObject({ recipe: { units: [{ effect: 'music', intensity: 40 }] } })
    // The count is still one from the first start. The music that the strip hears itself must not
    // open the phone's microphone.
    expect(phone.calls.filter((call) => call === 'streaming')).toHaveLength(1)
  })

  test.each([
    { state: 'idle', ending: 'hidden' },
    { state: 'error', ending: 'interrupted' },
  ] as const)('ends with the phone’s listening, which is $ending', async ({ state, ending }) => {
    const { control, strip, phone } = await openLight()
    const see = control.music.store.getState
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    // The phone stops without being asked. An idle session is told as hidden, an error as
    // interrupted, and a new start clears either of them.
    await phone.become(state)()
    await pass(1_000)
    expect([strip.state.show, see().isActive, see().ending]).toEqual([null, false, ending])
    await finished(control.music.startMusic())
    expect(see()).toMatchObject({ isActive: true, ending: null })
  })

  test.each([
    { name: 'a dark strip', light: { isOn: false, show: showOf('aurora') } },
    { name: 'one that shines', light: { isOn: true, show: showOf('aurora') } },
  ])('from a phone that stops listening while $name is being asked never stays', async ({ light }) => {
    const { control, strip, phone } = await openLight({ prepare: ({ strip }) => strip.useRemote(light) })
    control.music.changeConfig({ inputSource: 'phone' })
    strip.answerAfter(300)
    const start = control.music.startMusic()
    // The strip takes 300 ms to answer, so the phone gives up in the middle of the start. Whatever
    // the strip has already taken has to be undone, down to the power of a strip that was dark.
    await pass(100)
    await phone.become('idle')()
    await finished(start)
    await pass(2_000)
    expect(strip.state).toMatchObject(light)
    expect(control.music.store.getState()).toMatchObject({ isActive: false, ending: 'hidden', phone: null })
    strip.recover()
    await finished(control.music.startMusic())
    expect(control.music.store.getState()).toMatchObject({ isActive: true, ending: null })
  })

  test.each([
    { name: 'darkness', light: { isOn: false, show: null } },
    { name: 'a colour', light: { isOn: true, show: null } },
    { name: 'an effect', light: { isOn: true, show: showOf('aurora') } },
    { name: 'darkness that an effect comes back from', light: { isOn: false, show: showOf('aurora') } },
  ])('from the phone ends in $name, as it was before', async ({ light }) => {
    const { control, strip, close } = await openLight({ prepare: ({ strip }) => strip.useRemote(light) })
    control.music.changeConfig({ inputSource: 'phone' })
    // Leaving the music page and closing the control have to end alike. close comes last, because
    // the control is at its end after it and couldn't start the second round.
    for (const leave of [control.music.leave, close]) {
      await finished(control.music.startMusic())
      expect(strip.state).toMatchObject({ isOn: true, show: { recipe: { units: [{ effect: 'music' }] } } })
      leave()
      await pass(1_000)
      expect(strip.state).toMatchObject(light)
    }
  })

  test('from the phone ends in the music that the strip heard by itself before', async () => {
    const { control, strip } = await openLight()
    const playing = () => (strip.state.show?.kind === 'recipe' ? strip.state.show.recipe.units[0] : null)
    await finished(control.music.startMusic())
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    expect(playing()).toMatchObject({ effect: 'music', inputSource: 'phone' })
    strip.answerAfter(300)
    control.music.leave()
    const shown = new Set<unknown>()
    // Looks at the strip every 100 ms for three seconds. A gap without music would add undefined,
    // and a late rest of the phone's music would add 'phone'. The strip must go straight back to
    // its own microphone.
    for (let step = 0; step < 30; step++) {
      await pass(100)
      shown.add(playing()?.inputSource)
    }
    expect([...shown]).toEqual(['device'])
  })

  test('doesn’t come back with a strip that is switched off just as its phone is locked', async () => {
    const { control, strip, phone } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    // The phone is about to stop when the user switches the light off. Restoring what played
    // before would switch the strip on again, so the later idle mustn't set that off.
    await phone.become('stopping')()
    await finished(control.togglePower())
    await phone.become('idle')()
    await pass(1_000)
    expect(strip.state).toMatchObject({ isOn: false, show: null })
  })

  test('from a phone that was locked leaves the strip to others, and says so afterwards', async () => {
    onTestFinished(() => appState.change('active'))
    const { control, strip, phone, radio, see } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    appState.change('background')
    await phone.become('idle')()
    await pass(1_000)
    // Two things are needed in the background: the music is cleared from the strip, and the link
    // is given up so that another phone can connect.
    expect([strip.state.show, radio.connectedIds]).toEqual([null, []])
    appState.change('active')
    await pass(4_000)
    expect([see().light.isReady, control.music.store.getState().ending]).toEqual([true, 'hidden'])
  })

  test('from the phone ends on a strip that comes back after its link was lost', async () => {
    const { control, strip, see } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    strip.loseLink()
    await pass(10_000)
    // The strip couldn't be told to stop while the link was gone. The control makes up for it once
    // it's connected again, without starting the music anew.
    expect([see().light.isReady, strip.state.show]).toEqual([true, null])
    expect(control.music.store.getState().ending).toBe('interrupted')
  })

  test('from the phone ends on a strip that comes back only after its page was closed', async () => {
    const { control, createControl, strip, close, leave } = await openLight({
      prepare: ({ strip }) => strip.useRemote({ isOn: true, show: showOf('aurora') }),
    })
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    strip.goSilent()
    strip.loseLink()
    await pass(3_000)
    leave()
    close()
    strip.recover()
    await pass(60_000)
    // Nobody has been there to end the music, and the strip plays on by itself. This makes sure
    // that the clean-up further down is really the work of the next control.
    expect(strip.state.show).toMatchObject({ recipe: { units: [{ effect: 'music' }] } })
    const next = createControl()
    onTestFinished(next.open())
    onTestFinished(next.focus())
    await pass(10_000)
    expect(strip.state).toMatchObject({ isOn: true, show: showOf('aurora') })
  })

  test('shows the beats without being drawn for every sound', async () => {
    const { control, phone } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    const shown: (number | undefined)[] = []
    const { store } = control.music
    onTestFinished(store.subscribe((state) => shown.push(state.phone?.latestAnalysis?.volume)))
    // 50 pieces at 20 ms make one second of sound, with a single loud one among quiet ones. Fewer
    // than 15 updates are allowed, and yet the loud piece has to be in one of them: values in
    // between may be joined, but a peak may not get lost.
    for (let piece = 0; piece < 50; piece++) {
      phone.hear(piece === 21 ? 1 : 0.2)
      await pass(20)
    }
    expect(shown.length).toBeLessThan(15)
    // Number turns a missing volume into NaN, and Math.max then gives NaN as well. So this also
    // demands that each update carried an analysis.
    expect(Math.max(...shown.map(Number))).toBe(1)
  })

  test('that is wanted again while it still ends goes on', async () => {
    const { control, strip, phone } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    const { stop } = phone.music
    // Makes the phone take half a second to stop, while the new start is asked for in the same
    // moment. The start has to wait: overlapping calls would put the second 'streaming' before
    // 'idle'.
    phone.music.stop = async () => {
      await new Promise((resolve) => setTimeout(resolve, 500))
      await stop()
    }
    await finished(Promise.all([control.music.stopMusic(), control.music.startMusic()]))
    expect(phone.calls).toEqual(['streaming', 'idle', 'streaming'])
    expect(strip.state.show).toMatchObject({ recipe: { units: [{ effect: 'music' }] } })
  })

  test('doesn’t wait for a phone whose user has left before it could listen', async () => {
    const { control, strip, phone, close } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    const start = control.music.startMusic()
    close()
    await finished(start)
    await pass(1_000)
    // No call at all, not even an idle: the user was gone before the microphone was opened, so
    // there's nothing to close either.
    expect([phone.calls, strip.state.show]).toEqual([[], null])
  })

  test('keeps the settings that the user chose after it was stopped', async () => {
    const { control } = await openLight()
    const colors = [{ red: 0, green: 90, blue: 255, white: 0 }]
    const settings: Partial<LightMusicConfig> = { effect: 'rolling', sensitivity: 20, colors }
    control.music.changeConfig(settings)
    await finished(control.music.startMusic())
    await finished(control.music.stopMusic())
    expect(control.music.store.getState()).toMatchObject({ isActive: false, config: settings })
  })

  test.each([true, false])('plays white as white (beside the phone: %s)', async (isNear) => {
    const light = await openLight({ isNear })
    const { control, strip, failures } = light
    // The white share goes into the colour. Red 255 with white 255 is cut off at full white,
    // saturation 0. Blue 100 with white 100 gives 100, 100, 200: blue hue 43690, half saturation
    // 127 and 200 / 255 × 254 = 199 in brightness.
    const colors = [
      { red: 255, green: 0, blue: 0, white: 255 },
      { red: 0, green: 0, blue: 100, white: 100 },
    ]
    control.music.changeConfig({ colorMode: 'manual', colors })
    await finished(control.music.startMusic())
    await pass(100)
    expect(failures).toEqual([])
    const show = isNear ? strip.state.show : { recipe: cloudStateOf(light)?.recipe }
    const unit = isNear
      ? {
          colors: [
            { value2: 0, brightness: 254 },
            { value1: 43690, value2: 127, brightness: 199 },
          ],
        }
      : { parameters: { effect: 'Music' } }
    expect(show).toMatchObject({ recipe: { units: [unit] } })
    // What is sent is converted, but the user's settings keep their separate white share.
    // Otherwise the editor would show other colours than those that were chosen.
    expect(control.music.store.getState().config.colors).toEqual(colors)
  })

  test.each([true, false])(
    'follows what is changed while it plays (beside the phone: %s)',
    async (isNear) => {
      const light = await openLight({ isNear })
      const { control, strip, failures, world, notes } = light
      strip.answerAfter(50)
      const { changeConfig, startMusic, store } = control.music
      // The strip holds the settings directly in its unit, the cloud under parameters. Wrapping
      // the strip's unit gives both the same shape, and null stays null for a light without music.
      const played = () => {
        const unit = strip.state.show?.kind === 'recipe' ? strip.state.show.recipe.units[0] : null
        return isNear ? unit && { parameters: unit } : cloudStateOf(light)?.recipe?.units[0]
      }
      // A change before the start is only remembered. Nothing may begin to play because of it.
      await finished(changeConfig({ effect: 'rolling' }))
      expect(played()).toBeFalsy()
      // The change comes while the start is on its way, and the strip must end with the newer
      // effect. Variant 1 is energetic here, and spectrum below is variant 2.
      await finished(Promise.all([startMusic(), changeConfig({ effect: 'energetic' })]))
      expect(played()).toMatchObject({ parameters: { variant: 1 } })

      const { length } = world.commands
      // Six changes in one go, as from a moving finger. Through the cloud they may cost just one
      // command, which carries the last intensity together with the new effect.
      const wayOfFinger = [10, 20, 30, 40, 50].map((intensity) => changeConfig({ intensity }))
      await finished(Promise.all([...wayOfFinger, changeConfig({ effect: 'spectrum' })]))
      expect(played()).toMatchObject({ parameters: { variant: 2, intensity: 50 } })
      expect(world.commands).toHaveLength(length + (isNear ? 0 : 1))
      expect(store.getState()).toMatchObject({
        isActive: true,
        config: { effect: 'spectrum', intensity: 50 },
      })
      expect(failures).toEqual([])
      expect(notes.filter((note) => note === tx('light.musicRunning'))).toHaveLength(isNear ? 0 : 1)
    },
  )

  test.each([true, false])(
    'is seen to start and to stop for as long as that takes (beside the phone: %s)',
    async (isNear) => {
      const { control, strip, switches } = await openLight({ isNear })
      strip.answerAfter(1_000)
      // Both ways are made slow, though each run uses just one of them, so that the time in
      // between can be seen.
      switches.delayMs = 1_000
      const { startMusic, stopMusic, store } = control.music
      // Not awaited yet: the expectation on the next line needs the state while the start is under
      // way, and underWay has to be set in the turn of the call itself.
      const start = finished(startMusic())
      expect(store.getState()).toMatchObject({ isActive: false, underWay: 'start' })
      await start
      expect(store.getState()).toMatchObject({ isActive: true, underWay: null })

      const stop = finished(stopMusic())
      expect(store.getState().underWay).toBe('stop')
      // Wanted again while it is still stopping. When the stop is done, underWay has to go on to
      // start and mustn't fall back to null, or the button would seem idle for a moment.
      const restart = finished(startMusic())
      await stop
      expect(store.getState().underWay).toBe('start')
      await restart
      expect(store.getState()).toMatchObject({ isActive: true, underWay: null })
    },
  )

  test.each([true, false])('shows what goes on after a refusal (beside the phone: %s)', async (isNear) => {
    const { control, strip, switches, failures } = await openLight({ isNear })
    const { changeConfig, startMusic, store } = control.music
    const colors = [{ red: 255, green: 0, blue: 0, white: 255 }]
    await finished(changeConfig({ effect: 'energetic', colorMode: 'manual', colors }))
    await finished(startMusic())
    // Prepares a refusal on both ways: the strip's for the near run, the cloud's for the far one.
    // The music goes on with energetic, so the settings have to go back to that, white share
    // included.
    strip.refuse(1)
    switches.outcome = 'failed'
    await finished(changeConfig({ effect: 'spectrum' }))
    expect(store.getState()).toMatchObject({ isActive: true, config: { effect: 'energetic', colors } })
    const told = isNear ? tx('light.music.failed') : "didn't respond"
    expect(failures).toEqual([expect.stringContaining(told)])
  })

  test('is known with its settings to whoever comes later', async () => {
    const { control, close, createControl, strip } = await openLight()
    await finished(control.music.startMusic())
    await finished(control.music.changeConfig({ sensitivity: 30 }))
    close()
    const next = createControl()
    onTestFinished(next.open())
    await pass(100)
    expect(next.music.store.getState()).toMatchObject({ isActive: true, config: { sensitivity: 30 } })
    expect(strip.state.show).toMatchObject({ recipe: { units: [{ sensitivity: 30 }] } })
  })

  test('from the phone plays as the user has chosen on a strip that went dark with music of its own', async () => {
    const { control, strip } = await openLight()
    await finished(control.music.startMusic())
    await finished(control.togglePower())
    control.music.changeConfig({ inputSource: 'phone' })
    // Chosen while the strip is dark and still remembers the music from its own microphone. The
    // start that follows must use these settings and not the ones that the strip remembers.
    control.music.changeConfig({ sensitivity: 30 })
    await finished(control.music.startMusic())
    const chosen = { inputSource: 'phone', sensitivity: 30 }
    expect(strip.state.show).toMatchObject({ recipe: { units: [chosen] } })
    expect(control.music.store.getState().config).toMatchObject(chosen)
  })

  test('that somebody else has started far away shows its effect', async () => {
    const light = await openLight({ isNear: false })
    const { control, leave } = light
    await finished(control.music.startMusic())
    const state = cloudStateOf(light)
    const unit = state?.recipe?.units[0]
    // Besides a clear message, this check narrows the type so that the parameters below can be
    // changed.
    if (unit?.kind !== 'builtIn') throw new Error('the strip plays no music')
    // Changes the cloud's record directly, as if another phone had done it. The control doesn't
    // hear of it until leave and focus make it ask the cloud again. Variant 3 is rolling.
    unit.parameters = { ...unit.parameters, variant: 3 }
    leave()
    control.focus()
    const played = { isActive: true, config: { effect: 'rolling' } }
    await vi.waitFor(() => expect(control.music.store.getState()).toMatchObject(played))
  })

  test.each([
    { name: 'a colour', choose: (control: LightControl) => control.pickColor(blue) },
    { name: 'darkness', choose: (control: LightControl) => control.togglePower() },
  ])('that somebody else has started far away shows after $name of one’s own', async ({ choose }) => {
    const light = await openLight({ isNear: false })
    const { control, leave } = light
    await finished(control.music.startMusic())
    // A copy, because the same record is changed by the next command. Putting it back later plays
    // somebody else who starts the music again, and the control's own last choice mustn't hide
    // that.
    const playing = { ...cloudStateOf(light) }
    await finished(choose(control))
    await pass(1_000)
    expect(control.music.store.getState().isActive).toBe(false)
    Object.assign(cloudStateOf(light) ?? {}, playing)
    leave()
    control.focus()
    await vi.waitFor(() => expect(control.music.store.getState().isActive).toBe(true))
  })

  test('goes on with the microphone that it has until it is started with another one', async () => {
    const { control } = await openLight()
    const see = control.music.store.getState
    await finished(control.music.startMusic())
    control.music.changeConfig({ inputSource: 'phone' })
    // inputSource is what the user has chosen for the next start, heardBy is the microphone in use
    // now. They may differ until the music is started again.
    expect(see()).toMatchObject({ isActive: true, heardBy: 'device', config: { inputSource: 'phone' } })
    await finished(control.music.startMusic())
    expect(see()).toMatchObject({ heardBy: 'phone', phone: { state: 'streaming' } })
  })

  test('gives the microphone back once the light plays something else', async () => {
    const { control, phone } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    await finished(control.applyScene(scene('fire')))
    await pass(100)
    expect(phone.calls).toEqual(['streaming', 'idle'])
  })

  test('from the phone gives way to an effect that somebody else has chosen', async () => {
    const { control, strip, phone, close } = await openLight()
    await finished(control.applyScene(scene('aurora')))
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    strip.useRemote({ show: showOf('fire') })
    await pass(1_000)
    expect([phone.calls, control.music.store.getState().isActive]).toEqual([['streaming', 'idle'], false])
    close()
    await pass(1_000)
    // Normally the end of the music restores what played before, here aurora. Somebody else has
    // chosen fire in the meantime, so neither the end nor the closing may bring aurora back.
    expect(strip.state.show).toEqual(showOf('fire'))
  })

  test('from the phone doesn’t come back with a light that was switched off', async () => {
    const { control, strip, phone } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    await finished(control.togglePower())
    await pass(1_000)
    expect([phone.calls, strip.state.show]).toEqual([['streaming', 'idle'], null])
  })

  test('gets the microphone only once the music of a lost connection has let go of it', async () => {
    const { control, strip, phone, see } = await openLight()
    control.music.changeConfig({ inputSource: 'phone' })
    await finished(control.music.startMusic())
    // Letting go of the microphone takes nine seconds here, while the strip is connected again
    // after about six. The new start has to wait for the old session, which the order streaming,
    // idle, streaming shows.
    phone.music.handleDisconnected = async () => {
      await new Promise((resolve) => setTimeout(resolve, 9_000))
      await phone.become('idle')()
    }
    strip.loseLink()
    await pass(4_000)
    control.connect()
    await pass(2_000)
    expect(see().light.isReady).toBe(true)
    await finished(control.music.startMusic())
    expect(phone.calls).toEqual(['streaming', 'idle', 'streaming'])
  })

  test.each([
    { state: 'permissionDenied', advice: 'light.checkMicPermission' },
    { state: 'error', advice: 'light.micInUse' },
  ] as const)('that the phone can’t hear leaves the light as it was: $state', async ({ state, advice }) => {
    const { control, strip, phone, failures } = await openLight()
    await finished(control.applyScene(scene('fire')))
    phone.music.start = phone.become(state)
    control.music.changeConfig({ inputSource: 'phone' })
    // The revision tells whether the strip was changed at all, even if it was changed back
    // afterwards. A microphone that can't be opened must be found out before the strip is touched.
    const before = strip.state.stateRevision
    await finished(control.music.startMusic())
    control.music.leave()
    await pass(1_000)
    expect(strip.state).toMatchObject({ stateRevision: before, show: showOf('fire') })
    expect(failures).toEqual([`${tx('light.phoneMicNotStarted')}: ${tx(advice)}`])
  })
})

describe('a strip that only the cloud reaches', () => {
  test('shows what the cloud knows, and keeps its brightness when it gets a colour', async () => {
    const { control, see, world } = await openLight({ isNear: false })
    const strip = () => world.devices.find(({ thingId }) => thingId === 'thing-strip-2')?.state
    expect(see()).toMatchObject({
      light: { isReady: false, isOnline: true },
      isAskingCloud: false,
      brightness: 80,
    })
    expect(see().can).toMatchObject({ color: true, brightness: true, doodle: false })

    await finished(control.pickColor(blue))
    // The colour command carries a brightness too. It has to be the shown 80 percent, level 203,
    // or choosing a colour would also change how bright the light is.
    expect(strip()).toMatchObject({ on: true, level: 203, colorMode: 'rgb' })
    expect([isShownOn(see()), see().lastRoute]).toEqual([true, 'cloud'])
  })

  test('is connected once Bluetooth is on again', async () => {
    const { see, radio } = await openLight({ isNear: false })
    radio.setState('PoweredOn')
    await pass(4_000)
    expect(see().light.isReady).toBe(true)
  })

  // There are two ways back to an answer: the user asks, or the control repeats the question by
  // itself while the screen is in front.
  test.each([
    ['somebody asks', (control: LightControl) => control.askCloudAgain()],
    ['a while has passed', () => pass(10_000)],
  ])('says why it tells nothing, until the cloud answers again and %s', async (_, wait) => {
    const { control, see, switches } = await openLight({
      isNear: false,
      prepare: (garden) => garden.switches.faults.set('*', 'dropped'),
    })
    await vi.waitFor(() =>
      expect(see()).toMatchObject({ cloudFailure: tx('feedback.networkUnavailable'), isAskingCloud: false }),
    )
    switches.faults.clear()
    await wait(control)
    await vi.waitFor(() =>
      expect(see()).toMatchObject({ cloudFailure: null, brightness: 80, can: { color: true } }),
    )
  })

  test('no longer shows its scene or its colour once it plays something else', async () => {
    const { control, see, notes, leave } = await openLight({ isNear: false })
    await finished(control.pickColor(blue))
    expect(shownColor(see())).toEqual(blue)
    await finished(control.applyScene(scene('fire')))
    expect([shownScene(see())?.key, shownColor(see())]).toEqual(['fire', null])
    const compatibility = { profileRevision: '1', activeSegmentCount: 8 }
    const intent = { operation: 'paintSegments' as const, ranges: [], compatibility }
    // Tells the control of a painting command that it didn't send itself. Painted segments leave
    // no scene and no single colour for the whole light, so both have to go.
    tellTakenCommand(control.lightId, { action: 'light.strip.execute', parameters: { intent } })
    expect([shownScene(see()), shownColor(see())]).toEqual([null, null])
    // Asks the cloud once more. Its answer must not bring back the blue from before.
    leave()
    control.focus()
    await pass(1_000)
    expect(shownColor(see())).toBeNull()

    await finished(control.applyScene(scene('fire')))
    control.segments.selectSegment(1, true)
    await finished(control.segments.pickSegmentColor(blue))
    expect([shownScene(see()), shownColor(see())]).toEqual([null, null])

    await finished(control.applyScene(scene('fire')))
    await finished(control.music.startMusic())
    expect([shownScene(see()), notes.at(-1)]).toEqual([null, tx('light.musicRunning')])
    const { isActive } = control.music.store.getState()
    leave()
    control.focus()
    await pass(1_000)
    expect([isActive, control.music.store.getState().isActive]).toEqual([true, true])
    await finished(control.applyScene(scene('fire')))
    expect(control.music.store.getState().isActive).toBe(false)
  })

  test('shows what it took last when something newer fails', async () => {
    const light = await openLight({ isNear: false })
    const { control, switches, see, world } = light
    await finished(control.pickColor({ red: 255, green: 0, blue: 0 }))
    switches.delayMs = 500
    // The first command has to be in the cloud before the outcome is changed to failed, so the
    // helper waits until one more is counted. The first then succeeds, the newer one fails, and
    // the light has to be shown with what it took.
    async function overtake(taken: () => Promise<unknown>, refused: () => Promise<unknown>) {
      switches.outcome = 'succeeded'
      const { length } = world.commands
      const work = taken()
      await vi.waitFor(() => expect(world.commands).toHaveLength(length + 1))
      switches.outcome = 'failed'
      await finished(Promise.all([work, refused()]))
    }
    await overtake(
      () => control.pickColor(blue),
      () => control.applyScene(scene('fire')),
    )
    expect([see().color, shownColor(see())]).toEqual([blue, blue])
    await overtake(
      () => control.applyScene(scene('fire')),
      () => control.pickColor({ red: 255, green: 0, blue: 0 }),
    )
    expect([see().color, shownScene(see())?.key]).toEqual([blue, 'fire'])

    // The slider's second value waits for the first, and the preset has one of its own.
    await overtake(
      () => control.releaseBrightness(40),
      () => Promise.all([control.releaseBrightness(30), control.applyDailyPreset(preset('dinner'))]),
    )
    expect([see().brightness, cloudStateOf(light)?.level]).toEqual([40, 102])
  })

  test.each<[string, (control: LightControl) => Promise<unknown>, Wished]>([
    ['colour', (control) => control.pickColor(blue), { look: true }],
    ['white', (control) => control.releaseTemperature(3_000), { look: true }],
    ['brightness', (control) => control.releaseBrightness(30), { brightness: 50 }],
  ])('isn’t shown with a %s that was overtaken before it got it', async (_, choose, newer) => {
    const { control, hub, see } = await openLight({ isNear: false })
    const { lightId } = control
    await finished(control.pickColor({ red: 255, green: 0, blue: 0 }))
    await finished(control.togglePower())
    const shown = () => [see().color, see().kelvin, see().brightness]
    const before = shown()
    // Keeps the light busy for half a second, so the tested choice is shown but has to wait.
    // pass(0) lets this wish begin first. Then a newer one of the same kind as the choice
    // overtakes it before anything was sent.
    const earlier = hub().ask([lightId], { look: true }, () => wait(500))
    await pass(0)
    const work = choose(control)
    expect(shown()).not.toEqual(before)
    await finished(Promise.all([earlier, work, hub().ask([lightId], newer, async () => {})]))
    expect([isShownOn(see()), ...shown()]).toEqual([true, ...before])
  })

  test('shows a preset’s colour and brightness also to whoever left at once and came back', async () => {
    const { control, createControl, switches, leave, close } = await openLight({ isNear: false })
    const { color, brightness } = preset('dinner')
    switches.delayMs = 500
    const work = control.applyDailyPreset(preset('dinner'))
    leave()
    close()
    const { open, focus, store } = createControl()
    onTestFinished(open())
    onTestFinished(focus())
    await finished(work)
    await pass(1_000)
    expect(store.getState()).toMatchObject({ color, brightness })
  })

  test('shows what its group gives it meanwhile', async () => {
    const light = await openLight({ isNear: false })
    const { control, hub, see, switches } = light
    const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [control.lightId] }
    await finished(hub().saveLightGroup(group))
    switches.delayMs = 2_000
    const [stored] = hub().lightGroups
    if (stored)
      await finished(lightUpGroup(hub, stored, 'on', [['light.brightness.set', { brightness: 40 }]]))
    await pass(20_000)
    await vi.waitFor(() => expect([cloudStateOf(light)?.level, see().brightness]).toEqual([102, 40]))
  })

  const red = { red: 255, green: 0, blue: 0 }
  const periwinkle = { red: 65, green: 65, blue: 255 }
  test.each<[string, (control: LightControl) => Promise<unknown>, MessageKey]>([
    ['a scene', (control) => control.applyScene(scene('fire')), 'light.unconfirmed'],
    ['a colour', (control) => control.pickColor(red), 'light.unconfirmedColor'],
    ['a colour between two levels', (control) => control.pickColor(periwinkle), 'light.unconfirmedColor'],
    ['a brightness', (control) => control.releaseBrightness(30), 'light.unconfirmedBrightness'],
  ])('says so when it doesn’t do what the cloud has taken for it: %s', async (_, choose, unconfirmed) => {
    const { control, see, switches, failures } = await openLight({ isNear: false })
    const shown = () => [shownColor(see()), see().brightness]
    await finished(control.pickColor(blue))
    const before = shown()
    // The order matters: after the successful round the list of failures has to be empty, and
    // after the failed one it has exactly one entry. Colour and brightness are set anew each time,
    // so both rounds start from the same look.
    for (const outcome of ['succeeded', 'failed'] as const) {
      await finished(control.pickColor(blue))
      await finished(control.releaseBrightness(Number(before[1])))
      // With twelve seconds the answer comes well after the cloud has taken the command. The
      // action itself has ended by then, so a failure has to be told later, during the minute that
      // passes below.
      Object.assign(switches, { delayMs: 12_000, outcome })
      await finished(choose(control))
      for (let seconds = 0; seconds < 60; seconds += 5) await pass(5_000)
      Object.assign(switches, { delayMs: 0, outcome: 'succeeded' })
      const isDone = outcome === 'succeeded'
      expect(failures).toEqual(isDone ? [] : [expect.stringContaining(tx(unconfirmed))])
      if (isDone) expect(shown()).not.toEqual(before)
      else expect(shown()).toEqual(before)
    }
  })

  test('isn’t said to have missed a scene that music has replaced since', async () => {
    const { control, switches, failures } = await openLight({ isNear: false })
    await finished(control.pickColor(blue))
    switches.delayMs = 12_000
    await finished(control.applyScene(scene('fire')))
    await finished(control.music.startMusic())
    for (let seconds = 0; seconds < 60; seconds += 5) await pass(5_000)
    expect([control.music.store.getState().isActive, failures]).toEqual([true, []])
  })

  test('is shown as it was asked to be for a minute at most while the cloud waits for its answer', async () => {
    const { control, see, switches, notes } = await openLight({ isNear: false })
    // Ten minutes, far beyond what the control waits for. For the first while the wish is shown as
    // if it were fulfilled. After 90 seconds the light is shown off again, as it's last known to
    // be.
    switches.delayMs = 600_000
    await finished(control.togglePower())
    expect([isShownOn(see()), see().light.askedPower]).toEqual([true, true])
    expect(notes).toContain(tx('light.cloudPowerPending'))
    await pass(90_000)
    expect([isShownOn(see()), see().light.askedPower]).toEqual([false, null])
  })
})

describe.each([true, false])('a preset (beside the phone: %s)', (isNear) => {
  /** A strip at full brightness that takes its time. */
  async function openSlowLight() {
    const light = await openLight({ isNear })
    const { control, strip, switches } = light
    // Done before the delays are set, so the preparation is quick and its answers don't mix with
    // those of the preset.
    await finished(control.releaseBrightness(100))
    await finished(control.pickColor(blue))
    switches.delayMs = 500
    strip.answerAfter(500)
    const lit = () => {
      const cloud = cloudStateOf(light)
      const { isOn, level } = isNear ? strip.state : { isOn: cloud?.on, level: cloud?.level ?? 0 }
      return { isOn, percent: Math.round(level / 2.54) }
    }
    return { ...light, lit }
  }

  test('never shines brighter than it was asked to', async () => {
    const { control, lit } = await openSlowLight()
    const seen = new Set<number>()
    // Looks only at moments when the light is on, since the level of a dark one is seen by nobody.
    // If colour or power came before the brightness, 100 would get into the set.
    const look = () => void (lit().isOn && seen.add(lit().percent))
    await finished(control.togglePower())
    const watch = setInterval(look, 20)
    onTestFinished(() => clearInterval(watch))
    await finished(control.applyDailyPreset(preset('glimmer')))
    look()
    expect([...seen]).toEqual([16])
  })

  // Answers take 500 ms, so the power button is pressed at different steps of the preset: before
  // anything was answered, during the first command, during the next one and later.
  test.each([0, 100, 700, 1_300])(
    'that is given up after %s ms leaves the brightness that is shown',
    async (ms) => {
      const { control, see, lit, failures } = await openSlowLight()
      const work = control.applyDailyPreset(preset('glimmer'))
      await pass(ms)
      await finished(Promise.all([work, control.togglePower()]))
      await pass(5_000)
      const { brightness } = see()
      // The brightness may be the old or the new one, depending on how far the preset got. What
      // counts is that the light and the screen agree, so the shown value is the measure and no
      // fixed number.
      expect(lit()).toEqual({ isOn: false, percent: brightness })
      await finished(control.togglePower())
      await finished(control.pickColor(blue))
      expect([lit(), see().brightness, failures]).toEqual([
        { isOn: true, percent: brightness },
        brightness,
        [],
      ])
    },
  )
})

describe('the power button', () => {
  test.each([true, false])('overtakes a preset that is on its way (beside the phone: %s)', async (isNear) => {
    const light = await openLight({ isNear })
    const { control, strip, switches, see, failures } = light
    await finished(control.applyScene(scene('fire')))
    switches.delayMs = 500
    strip.answerAfter(500)
    const work = control.applyDailyPreset(preset('dinner'))
    await pass(100)
    expect([isShownOn(see()), see().isSelecting]).toEqual([true, true])

    const pressed = control.togglePower()
    // Read in the same turn as the press. The light is shown off and the preset is no longer being
    // chosen, long before either command has been answered.
    expect([isShownOn(see()), see().isSelecting]).toEqual([false, false])
    await finished(Promise.all([work, pressed]))
    await pass(5_000)
    expect(isNear ? strip.state.isOn : cloudStateOf(light)?.on).toBe(false)
    expect([isShownOn(see()), failures]).toEqual([false, []])
    await finished(control.togglePower())
    // The preset never counted as taken, so the light comes back with the scene that it had
    // before.
    expect(shownScene(see())?.key).toBe('fire')
  })

  type Hub = Awaited<ReturnType<typeof openLight>>['hub']
  const elsewhere: [where: string, switchOff: (hub: Hub, deviceId: string) => Promise<unknown>][] = [
    ['the home tab', (hub, deviceId) => hub().execute({ deviceId }, 'light.power.set', { on: false })],
    [
      'a group',
      async (hub, deviceId) => {
        const group = { name: 'Hedges', areaId: null, homeVisible: true, memberIds: [deviceId] }
        await hub().executeLightGroupPower(await hub().saveLightGroup(group), false)
      },
    ],
    [
      'a scene',
      async (hub, deviceId) => {
        // The actions of a cloud scene name a light by its cloud id, while the hub's own calls
        // take the id of the device in the app.
        const cloudId = hub().devices.find(({ id }) => id === deviceId)?.cloudDeviceId ?? ''
        const actions = [{ deviceId: cloudId, targetKind: 'device', on: false } as const]
        await hub().executeCloudScene(await hub().saveCloudScene({ name: 'Night', icon: '☾', actions }))
      },
    ],
  ]
  test.each(elsewhere)('of %s overtakes a preset too, after the light was left', async (_, switchOff) => {
    const light = await openLight({ isNear: false })
    const { control, switches, close, hub } = light
    switches.delayMs = 1_500
    const work = control.applyDailyPreset(preset('dinner'))
    // The preset goes on after its page was closed, so the control can't be the one to stop it.
    // The power that is switched off elsewhere has to overtake it by itself.
    close()
    await finished(switchOff(hub, control.lightId))
    await finished(work)
    await pass(5_000)
    expect(cloudStateOf(light)?.on).toBe(false)
  })

  test('pressed several times in a row does what was asked last', async () => {
    const light = await openLight({ isNear: false })
    const { control, switches, see } = light
    switches.delayMs = 500
    // Each press reverses what is shown, and that changes at once. From off this asks for on, off
    // and on. Only the last one counts, so the cloud must never be asked to switch anything off.
    const presses = [control.togglePower(), control.togglePower(), control.togglePower()]
    expect([isShownOn(see()), see().light.askedPower]).toEqual([true, true])
    await finished(Promise.all(presses))
    expect([cloudStateOf(light)?.on, isShownOn(see()), see().light.askedPower]).toEqual([true, true, null])
    expect(wasSwitchedOff(light)).toBe(false)
  })

  test('that is taken back while it waits doesn’t even blink', async () => {
    const light = await openLight({ isNear: false })
    const { control, switches, see } = light
    switches.delayMs = 1_000
    const effect = control.applyScene(scene('fire'))
    await pass(100)
    const off = control.togglePower()
    const on = control.togglePower()
    expect([isShownOn(see()), see().light.askedPower]).toEqual([true, true])
    await finished(Promise.all([effect, off, on]))
    expect([isShownOn(see()), wasSwitchedOff(light)]).toEqual([true, false])
  })

  test('that takes another press back counts, whatever somebody else has done since the light was heard', async () => {
    const light = await openLight({ isNear: false })
    const { control, switches, see } = light
    await finished(control.togglePower())
    // Changes the cloud's record without the control's knowledge: it's still shown on. Off and on
    // then seem to cancel out, but if the last press were dropped for that reason, the light would
    // stay dark.
    Object.assign(cloudStateOf(light) ?? {}, { on: false })
    expect(isShownOn(see())).toBe(true)
    switches.delayMs = 1_000
    const dimmed = control.releaseBrightness(40)
    await pass(100)
    await finished(Promise.all([dimmed, control.togglePower(), control.togglePower()]))
    expect(cloudStateOf(light)?.on).toBe(true)
  })

  test('of a strip that somebody has removed tells that it’s gone', async () => {
    const { control, see, client, failures } = await openLight({ isNear: false })
    const { cloudDeviceId: deviceId, displayName: confirmation } = see().light.device ?? {}
    const removal = { deviceId: deviceId ?? '', confirmation: confirmation ?? '' }
    await client.devices.removal.remove({ ...ask(removal), physicalRemovalConfirmed: true })
    await finished(control.togglePower())
    await vi.waitFor(() => expect(see().light.device).toBeNull())
    expect(failures).toEqual([`${tx('errors.generic')}: ${tx('feedback.deviceNotFound')}`])
  })

  test('that did nothing without a network does nothing later either', async () => {
    const light = await openLight({ isNear: false })
    const { control, switches, see, failures } = light
    await finished(control.togglePower())
    switches.faults.set('*', 'dropped')
    await finished(control.togglePower())
    // With the cloud dropped and the radio off no way is left, and the message names Bluetooth,
    // which the user can switch on.
    expect(failures).toEqual([`${tx('errors.generic')}: ${tx('feedback.bluetoothOff')}`])
    expect(isShownOn(see())).toBe(true)

    switches.faults.clear()
    // A minute with the network back, and then another command. Neither may bring along the lost
    // wish to switch off.
    await pass(60_000)
    await finished(control.releaseBrightness(40))
    expect(cloudStateOf(light)).toMatchObject({ on: true, level: 102 })
    expect([isShownOn(see()), failures.length]).toEqual([true, 1])
  })

  test('shows within seconds that the light has obeyed, although the answer got lost', async () => {
    const light = await openLight({ isNear: false })
    const { control, switches, see } = light
    switches.faults.set('light-command-v1', 'answer-lost')
    await finished(control.togglePower())
    switches.faults.clear()
    // The light is read again at once, then after a pause of 3 seconds and one of 10. The six
    // seconds here take in the second reading.
    await pass(6_000)
    await vi.waitFor(() => expect([cloudStateOf(light)?.on, isShownOn(see())]).toEqual([true, true]))
  })

  test('shows what the light has taken late, although the answer got lost', async () => {
    const light = await openLight({ isNear: false })
    const { client, control, switches, see } = light
    await finished(control.togglePower())
    // The light obeys after 12 seconds. The readings come at about 0, 3 and 13 seconds, so only
    // the last of them can find the new brightness.
    switches.delayMs = 12_000
    // Taken before the spy replaces it, since the spy calls it: the command really reaches the
    // cloud, and then an error takes the place of its answer.
    const { setBrightness } = client.light
    vi.spyOn(client.light, 'setBrightness').mockImplementation(async (request) => {
      await setBrightness(request)
      throw new CorvaneError('runtime_unavailable', 'answer_lost')
    })
    await finished(control.releaseBrightness(40))
    await pass(30_000)
    await vi.waitFor(() => expect([cloudStateOf(light)?.level, see().brightness]).toEqual([102, 40]))
  })
})

describe('a light that is off comes on with whatever is chosen, and is shown so at once and afterwards', () => {
  type Control = Awaited<ReturnType<typeof openLight>>['control']
  const recipe = recipeTemplateForBuiltinSceneId(scene('fire').descriptor.sceneId)?.recipe as BuiltInRecipe
  const paint = (control: Control) => {
    control.chooseScope('segments')
    control.segments.selectSegment(3, true)
    return control.pickColor(blue)
  }
  // The third entry marks a way that works only near the light. A drawing goes straight over the
  // Bluetooth session, and applyDoodle throws without a current one.
  const ways: [name: string, choose: (control: Control) => Promise<unknown>, isNear?: boolean][] = [
    ['a colour', (control) => control.pickColor(blue)],
    ['white', (control) => control.releaseTemperature(4_000)],
    ['a brightness', (control) => control.releaseBrightness(40)],
    ['a preset', (control) => control.applyDailyPreset(preset('dinner'))],
    ['a scene', (control) => control.applyScene(scene('fire'))],
    ['segments', paint],
    ['music', (control) => control.music.startMusic()],
    ['a drawing', (control) => control.applyDoodle(recipe), true],
  ]
  test.each(
    ways.flatMap(([name, choose, onlyNear]) =>
      [true, ...(onlyNear ? [] : [false])].map((isNear) => ({ name, choose, isNear })),
    ),
  )('$name (beside the phone: $isNear)', async ({ choose, isNear }) => {
    const light = await openLight({ isNear })
    const { control, see, strip, failures } = light
    strip.answerAfter(10)
    expect(isShownOn(see())).toBe(false)
    await finished(choose(control))
    await pass(100)
    expect(isNear ? strip.state.isOn : cloudStateOf(light)?.on).toBe(true)
    expect([isShownOn(see()), see().light.lastPower, failures]).toEqual([true, true, []])
  })
})

test('a guest changes nothing', async () => {
  const { control, strip, role, failures } = await openLight()
  // The role changes after the control was opened, so the control has to look at it when the user
  // acts. The strip is dark at the start, and staying dark shows that the press didn't get
  // through.
  role.setState({ canControl: false })
  await finished(control.togglePower())
  expect(strip.state.isOn).toBe(false)
  expect(failures).toEqual([`${tx('errors.generic')}: ${tx('light.errGuest')}`])
})
