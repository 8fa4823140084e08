/*
 * Runs the session's colour shows against a simulated strip and compares three things: what the
 * strip plays, what the snapshot says and what listeners hear. Most tests start a show through the
 * session, look at `strip.state.show`, then read the state back. Others change the strip behind
 * the session's back with `useRemote` or by setting its state, so that only a read can bring the
 * news. Radio delays and dropped links show how music frames queue up and when a session is over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  type BuiltInRecipe,
  DEFAULT_MUSIC_RECIPE_COLORS,
  recipeTemplateForBuiltinSceneId,
  SceneDirection,
  SceneParameterFlags,
} from '../../../light-protocol'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'
import { musicStateFromRecipeState } from './music-state'
import { sceneDirectionFromSemantic } from './shows'
import type { LightMusicConfig } from './snapshot'

// With fake timers time moves only when a test advances it, so delays on the link take no real
// time and the order of events is fixed.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/** The rainbow that flows along the strip. */
const recipe = recipeTemplateForBuiltinSceneId(216)?.recipe ?? expect.unreachable()
const blue = { red: 0, green: 0, blue: 255, white: 0 }
/**
 * The form in which `blue` reaches the strip. Recipes hold colours in another form than settings
 * do, so the tests need both.
 */
const blueInRecipes = { source: 'hsb', value1: 43690, value2: 254, brightness: 254 }

/**
 * `colors` is empty on purpose: the single `color` has to step in, on the strip as well as in the
 * state.
 */
const music: LightMusicConfig = {
  effect: 'spectrum',
  sensitivity: 40,
  intensity: 60,
  colorMode: 'manual',
  direction: 'left',
  inputSource: 'phone',
  colors: [],
  color: blue,
}

/**
 * Takes any show, or none. A show without a recipe gives undefined, so a comparison with an
 * expected unit fails without a crash here.
 */
const unitOf = (show: object | null) => (show as { recipe?: BuiltInRecipe } | null)?.recipe?.units[0]

test('a recipe is acknowledged with its effect, after it was read back', async () => {
  const { strip, session } = await connectedStrip()
  const listener = vi.fn()
  session.subscribe(listener)
  const observation = await session.applyRecipe('hedge', recipe)
  expect(strip.state.show).toEqual({ kind: 'recipe', recipe })
  // The same observation comes twice: first as the read-back reports it, then with the quality
  // raised once the snapshot holds the effect. Only the last two calls count here, whatever was
  // heard before them.
  expect(listener.mock.calls.slice(-2)).toEqual([
    [{ ...observation, quality: 'reported' }],
    [{ ...observation, quality: 'acknowledged' }],
  ])
  // Effect and variant are taken from the recipe that was sent, because the strip doesn't report
  // them. A show that isn't music leaves the music state inactive.
  expect(session.snapshot).toMatchObject({
    basicState: { mode: 'recipe', effectId: 5, variant: 1 },
    recipeState: { running: true, recipe },
    musicState: { active: false },
  })
  await session.stopEffect('hedge')
  expect(strip.state.show).toBeNull()
  expect(session.snapshot?.recipeState).toMatchObject({ running: false, recipe: null })
})

test('a recipe that this strip can’t play isn’t sent', async () => {
  const { session, requests } = await connectedStrip()
  // The strip has 50 active segments, so a range from 0 with 51 segments is too long by one.
  const range = { startIndex: 0, segmentCount: 51, frameIndex: 0, unitRefs: [0] }
  const tooLong: BuiltInRecipe = { ...recipe, scope: 'segmentRanges', ranges: [range] }
  await expect(session.applyRecipe('hedge', tooLong)).rejects.toThrow(
    'Recipe range exceeds the active logical segment count',
  )
  await expect(
    session.applyScene('hedge', { sceneId: 1, speed: 1, intensity: 1, direction: 0 }),
  ).rejects.toThrow('light_recipe_template_not_found')
  // Both failures come before the first write. A check that moved behind the request would show up
  // here.
  expect(requests).toEqual([])
})

test('a scene takes its parameters, and the running one single changes', async () => {
  const { strip, session } = await connectedStrip()
  const parameters = { speed: 10, intensity: 20, direction: SceneDirection.reverse, customColors: [] }
  // No show has been started or read yet, so there is no recipe that the parameters could change.
  await expect(session.setSceneParameters('hedge', parameters, 15)).rejects.toThrow(
    'light_recipe_state_unavailable',
  )
  await session.applyScene('hedge', { sceneId: 216, ...parameters })
  const [template] = recipe.units
  // Everything that the request doesn't name stays as in the template. The empty `customColors`
  // keep the template's own colours.
  expect(unitOf(strip.state.show)).toEqual({ ...template, speed: 10, intensity: 20, direction: 'reverse' })

  // Speed 99 and direction forward are given but not in the mask, so the running 10 and reverse
  // must survive.
  const changes = { speed: 99, intensity: 30, direction: SceneDirection.forward, customColors: [blue, blue] }
  const mask = SceneParameterFlags.intensity | SceneParameterFlags.color
  await session.setSceneParameters('hedge', changes, mask, 1)
  // Colour index 1 replaces the second colour alone; the others stay as they were.
  expect(unitOf(strip.state.show)).toEqual({
    ...template,
    speed: 10,
    intensity: 30,
    direction: 'reverse',
    colors: template?.colors.map((color, index) => (index === 1 ? blueInRecipes : color)),
  })
})

test('music settings go to the strip and are read back from it', async () => {
  const { strip, session } = await connectedStrip()
  await session.configureMusic('hedge', music)
  // `left` becomes the recipe direction `reverse`, and the one fallback colour becomes the list of
  // colours.
  expect(unitOf(strip.state.show)).toMatchObject({
    effect: 'music',
    variant: 2,
    direction: 'reverse',
    inputSource: 'phone',
    colors: [blueInRecipes],
  })
  // The state must be the same whether it comes from the settings as given or is worked out again
  // from the recipe that the strip returns. The colour list is now filled from `color`.
  const state = { active: true, config: { ...music, colors: [blue] } }
  expect(session.snapshot?.musicState).toEqual(state)
  expect(await session.readMusicState()).toEqual(state)

  // Automatic colours send the default palette to the strip, whatever `color` says.
  await session.configureMusic('hedge', { ...music, colorMode: 'automatic', direction: 'right' })
  expect(unitOf(strip.state.show)?.colors).toEqual(DEFAULT_MUSIC_RECIPE_COLORS)
  expect((await session.readMusicState()).config).toMatchObject({
    colorMode: 'automatic',
    direction: 'right',
  })
  await session.stopEffect('hedge')
  // Stopping doesn't just switch `active` off: the effect falls back from spectrum to the usual
  // rhythm.
  expect(session.snapshot?.musicState).toMatchObject({ active: false, config: { effect: 'rhythm' } })
})

test('music that names no microphone waits for no phone, whoever has listened before', async () => {
  const { strip, session } = await connectedStrip()
  await session.configureMusic('hedge', music)
  const { show } = strip.state
  const played = show?.kind === 'recipe' ? show.recipe : expect.unreachable()
  // Takes the input source out of each unit, so that the strip plays music that names no
  // microphone.
  const units = played.units.map(({ inputSource: _, ...unit }) => unit)
  strip.useRemote({ show: { kind: 'recipe', recipe: { ...played, units } } })
  // The session still remembers `phone` from its own settings. If that were carried over, the
  // state would claim that a phone has to listen.
  expect(await session.readMusicState()).toMatchObject({ active: true, config: { inputSource: 'device' } })
})

test('a running show that is no recipe has none', async () => {
  const { strip, session } = await connectedStrip()
  // A static show is active but can't be decoded as a built-in recipe. It counts as running with a
  // null recipe, not as a failure.
  strip.useRemote({ isOn: true, show: { kind: 'static', ranges: [] } })
  expect(await session.readRecipeState()).toMatchObject({ running: true, recipe: null })
  strip.useRemote({ show: { kind: 'recipe', recipe } })
  expect(await session.readRecipeState()).toMatchObject({ running: true, recipe })
  strip.useRemote({ show: null })
  expect(await session.readRecipeState()).toMatchObject({ running: false, recipe: null })
})

test('a music effect that we don’t know passes for the usual one', () => {
  // The cast lets in a variant that has no music effect of its own. No earlier settings are passed
  // either, so the other values are the defaults.
  const unit = { ...recipe.units[0], effect: 'music', variant: 7 } as BuiltInRecipe['units'][0]
  const state = { running: true, sourceSceneId: null, currentUnit: null, currentFrame: null }
  const { config } = musicStateFromRecipeState({ ...state, recipe: { ...recipe, units: [unit] } })
  expect(config).toMatchObject({
    effect: 'rhythm',
    sensitivity: 70,
    direction: 'right',
    inputSource: 'device',
  })
})

// `constructor` exists on every plain object, so a lookup table without an own-key check would
// find something there. It has to give the fallback like any unknown word, here `center` with code
// 3.
test.each([
  ['ping-pong', 2],
  ['reverse', 1],
  ['forward', 0],
  ['constructor', 3],
  [undefined, 3],
])('the direction %s has the code %i', (direction, code) => {
  expect(sceneDirectionFromSemantic(direction, SceneDirection.center)).toBe(code)
})

test('of the music frames that wait for the link only the newest is sent', async () => {
  const { strip, session, radio, runtime } = await connectedStrip()
  // Each write takes 100 ms. Frame 1 is under way when 2 and 3 arrive, 3 takes the place of 2, and
  // 200 ms are enough for both writes.
  radio.faults = [{ at: 'write', effect: { delayMs: 100 } }]
  const frame = {
    gateOpen: true,
    volume: 1,
    bass: 1,
    mid: 1,
    high: 1,
    visualConfidence: 1,
    visualSequence: 1,
  }
  const pushes = [1, 2, 3].map((frameSequence) => session.pushMusicFeatures({ ...frame, frameSequence }))
  await vi.advanceTimersByTimeAsync(200)
  // The push of frame 2 resolves too: being overtaken is no failure for the caller.
  await Promise.all(pushes)
  radio.faults = []
  expect(strip.state.musicFrames.map(({ frameSequence }) => frameSequence)).toEqual([1, 3])

  // Whoever plays on hears that the strip has got another session meanwhile.
  radio.dropLink(strip.id)
  // Connecting again makes a new session for the same strip. The old one must refuse the frame and
  // not slip it into the new connection.
  await runtime.connect(strip.id)
  await expect(session.pushMusicFeatures({ ...frame, frameSequence: 4 })).rejects.toThrow(
    'orvoble_session_closed',
  )
  expect(strip.state.musicFrames).toHaveLength(2)
})

test('whoever listens finds what was read or set in the snapshot, and hears of nothing twice', async () => {
  const { strip, session } = await connectedStrip()
  session.bindDeviceId('hedge')
  const seen: (typeof session.snapshot)[] = []
  session.subscribe(() => seen.push(session.snapshot))
  await session.configureMusic('hedge', { ...music, colorMode: 'automatic' })
  // The snapshot holds the settings as given, with `blue`, although the strip got the default
  // palette. The recipe alone couldn't tell the two apart.
  expect(seen.at(-1)?.musicState?.config.colors).toEqual([blue])

  // Set directly on the simulated strip, so the session can't know of it until it reads.
  strip.state.show = { kind: 'recipe', recipe }
  strip.state.cutUnits = 20
  // The methods are called without their session, so they must not depend on `this`. The first
  // call of each finds something new and is heard once; the second finds the same and stays
  // silent.
  for (const read of [session.readRecipeState, session.readTopology, session.ensureProfileLoaded]) {
    const heard = seen.length
    await read()
    expect(seen).toHaveLength(heard + 1)
    expect(seen.at(-1)).toBe(session.snapshot)
    await read()
    expect(seen).toHaveLength(heard + 1)
  }
})

test('the strip keeps recipes and plays them again', async () => {
  const { strip, session } = await connectedStrip()
  expect(await session.upsertRecipeScene(4, recipe, 2)).toMatchObject({ groupId: 2, sceneIds: [4] })
  expect(await session.viewRecipeScene(4, 2)).toEqual({ groupId: 2, sceneId: 4, recipe })
  expect(await session.recallRecipeScene('hedge', 4, 2)).toMatchObject({ state: { power: true } })
  expect(strip.state.show).toEqual({ kind: 'recipe', recipe })
  expect(session.snapshot?.recipeState).toMatchObject({ running: true, recipe })
  expect(await session.deleteRecipeScene(4, 2)).toMatchObject({ sceneIds: [] })
  // The scene is gone after the deletion, so the strip answers with a status and the session
  // passes it on as an error.
  await expect(session.viewRecipeScene(4, 2)).rejects.toThrow('qel_status_error:23')
})

test('a recipe for which there is no room isn’t reported as stored', async () => {
  // These 79 scenes fill the simulated strip's store, so the next one has no room. The summary
  // afterwards shows that the refused scene left nothing behind.
  const scenes = Array.from({ length: 79 }, (_, index) => ({ groupId: 1, sceneId: index + 1, recipe }))
  const { session } = await connectedStrip({ state: { scenes } })
  await expect(session.upsertRecipeScene(100, recipe, 1)).rejects.toThrow('qel_status_error:24')
  expect((await session.readRecipeSceneSummary(1)).sceneIds).toHaveLength(79)
})
