// Each editor's picture against the simulated strip, segment by segment.

import { expect, test } from 'vitest'
import { seeded } from '../../../../dev/cloud/seed'
import {
  bluetoothRecipeToCloud,
  cloudRecipeToBluetooth,
  currentLightCapabilities,
} from '../../../device-control'
import type {
  StripCloudIntent,
  StripDoodleDesign,
  StripEffectDesign,
  StripRecipeDesign,
  StripSegmentDesign,
} from '../../../domain'
import type { BuiltInRecipe } from '../../../light-protocol'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import type { StripShow } from '../../../simulator/light-strip/light-strip-state'
import { hsvToRgb, type RgbColor } from '../colors'
import { hsvOfColor } from '../diy/color-sequence'
import { appendUnit, unitForEffect } from '../diy/recipe-edits'
import { doodleLights } from '../doodle-canvas'
import { createDoodleEditor, type DoodleEditor } from '../doodle-editor'
import { previewColor } from '../effect-preview-cells'
import { segmentsOfPattern } from '../segment-patterns'
import { doodleFromDesign, doodleIntoDesign } from './doodle-design'
import { createDesign } from './new-design'
import { colorSegments, dimSegments, segmentColors, segmentPercents } from './segment-design'
import { playStripEffect } from './strip-effect-player'

const coral = { red: 223, green: 96, blue: 75 }
const violet = { red: 119, green: 81, blue: 216 }

/**
 * Applies the edits in order, each to the result of the one before. The cast holds only for a
 * count above 0, since createDesign gives null otherwise.
 */
const segments = (count: number, ...edits: ((design: StripSegmentDesign) => StripSegmentDesign)[]) =>
  edits.reduce((design, edit) => edit(design), createDesign('segment', count) as StripSegmentDesign)

/**
 * Drives the doodle editor with scripted strokes and turns its final state back into a design, so
 * a case covers the drawing tools as well as the conversion.
 */
function doodle(count: number, draw: (editor: DoodleEditor) => void): StripEffectDesign {
  const begun = createDesign('doodle', count) as StripDoodleDesign
  const editor = createDoodleEditor(count, () => ({ disabled: false, draftOnly: true }))
  draw(editor)
  return doodleIntoDesign(begun, editor.store.getState())
}

/**
 * The recipe is edited in its Bluetooth form and kept in its cloud form, so each edit passes
 * through both converters.
 */
function effect(edit: (recipe: BuiltInRecipe) => BuiltInRecipe): StripEffectDesign {
  // Null is enough as a count, because createDesign returns a recipe before it looks at it.
  const begun = createDesign('recipe', null) as StripRecipeDesign
  const recipe = edit(cloudRecipeToBluetooth(begun.recipe))
  return { ...begun, mode: 'mixed', recipe: bluetoothRecipeToCloud(recipe) }
}

/**
 * Designs are functions of the count, which is known only once a strip is there. The recipe case
 * ignores it.
 */
const cases: [name: string, design: (count: number) => StripEffectDesign][] = [
  [
    'segments of which a part is painted',
    (count) =>
      segments(count, (design) =>
        colorSegments(design, segmentsOfPattern('second', count, new Set()), {
          color: coral,
          brightness: 100,
        }),
      ),
  ],
  [
    'segments of several colours and brightnesses',
    (count) =>
      segments(
        count,
        (design) => colorSegments(design, new Set([0, 2, 4]), { color: coral, brightness: 100 }),
        (design) => dimSegments(design, new Set([2, 3]), { color: violet, brightness: 40 }),
      ),
  ],
  [
    'a doodle on a dark strip',
    (count) =>
      doodle(count, (editor) => {
        // The first stroke uses whatever brush the editor begins with, the second violet, so two
        // colours are compared beside segments that nobody painted.
        editor.paint(1)
        editor.chooseColor('brush', violet)
        editor.paint(4)
      }),
  ],
  [
    'a doodle filled with the colour that its sheet offers',
    (count) => doodle(count, (e) => e.fillBackground()),
  ],
  [
    'a doodle whose background was dimmed and then painted on',
    (count) =>
      doodle(count, (editor) => {
        // Colour and brightness are set before the fill and the stroke comes last, so it lands on
        // a background that is already filled.
        editor.chooseColor('background', violet)
        editor.dimBackground(40)
        editor.fillBackground()
        editor.paint(3)
      }),
  ],
  [
    'an effect with a second unit',
    () =>
      effect((recipe) => {
        // The second unit is made from the first one, so the picture has to hold the colours of
        // both, in order.
        const [unit] = recipe.units
        return unit ? appendUnit(recipe, unitForEffect(unit, 'wave', 1)) : recipe
      }),
  ],
]

// Each design is played twice: as it was made, and as it comes back from the library after saving.
// Both times the strip must match the picture of the first design. The pictures of both designs
// are compared exactly, as no strip with its coarser levels is in between.
test.each(cases)('%s is played as it’s shown, also after it was saved', async (_, createFor) => {
  const { strip, hub, get, near, stripOf } = await gardenWithStrips()
  // A fallback of 0 can't let the test pass on nothing: segments would then have no design to edit
  // and would throw.
  const count = hub.getLightSession(near.id)?.snapshot?.activeLogicalSegments ?? 0
  const everySegment = segmentsOfPattern('all', count, new Set())
  // The strip is filled with violet before each design. On a dark strip, a segment that the player
  // forgot to turn off would go unnoticed.
  const earlier = segments(count, (one) =>
    colorSegments(one, everySegment, { color: violet, brightness: 100 }),
  )
  const play = async (design: StripEffectDesign) => {
    // Asked again for each play, so the player gets the state and the capabilities of that moment.
    const target = await stripOf(near.id, true)
    await finished(playStripEffect(playing(near.id, get), target, earlier))
    await finished(playStripEffect(playing(near.id, get), target, design))
    return lightsOf(strip.state.show, count)
  }

  const design = createFor(count)
  expectAlike(await play(design), picture(design))

  const { signal } = new AbortController()
  // There is no id yet; the one that saveEffect answers with is used to read the effect back.
  const request = { id: null, expectedRevision: null, name: 'Pond', content: design, profileRevision: null }
  // A recipe design carries no segment count of its own, so it is saved without one.
  const activeSegmentCount = design.kind === 'recipe' ? null : count
  const { id } = await finished(
    hub.stripCloud.saveEffect({ ...request, activeSegmentCount, requestId: crypto.randomUUID() }, signal),
  )
  const { content } = await finished(hub.stripCloud.getEffect(id, signal))
  expect(picture(content)).toEqual(picture(design))
  expectAlike(await play(content), picture(design))
})

// No strip shows the result here. The lights are worked out from the intent that the player sends,
// which a wrapped hub picks up on its way.
test.each(cases)('%s goes through the cloud as it’s shown', async (_, createFor) => {
  const { get, stripOf } = await gardenWithStrips()
  const [lightId] = seeded.stripIds
  // Not ready, so the local way is closed. If no intent were sent, lightsOfIntent would give a
  // wholly white strip, which doesn't match the pictures.
  const target = await stripOf(lightId, false)
  const count = target.cloud.state?.segmentControl.activeSegmentCount ?? 0
  const design = createFor(count)
  let sent: StripCloudIntent | undefined
  const hub = () => ({
    ...get(),
    // Only execute is replaced. It still passes the command on, so the player gets an answer; of
    // several commands with an intent, the last one is kept.
    async execute(...command: Parameters<ReturnType<typeof get>['execute']>) {
      const [, , parameters] = command
      if ('intent' in parameters) sent = parameters.intent
      return get().execute(...command)
    },
  })
  await finished(playStripEffect(playing(lightId, hub as typeof get), target, design))
  expectAlike(lightsOfIntent(sent, count), picture(design))
})

async function gardenWithStrips() {
  const garden = await hubGarden()
  const app = await garden.openApp()
  const near = await app.addStrip()
  const { signal } = new AbortController()
  // Only the cloud's state depends on lightId. The local part describes the near strip even when
  // the cloud test asks about another light, and ready is false then.
  async function stripOf(lightId: string, ready: boolean) {
    const state = await finished(app.hub.getLightCloudControlState(lightId))
    const snapshot = app.hub.getLightSession(near.id)?.snapshot ?? null
    const capabilities = currentLightCapabilities(near, snapshot)
    return {
      cloud: { signal, canEdit: true, commandBlocked: false, state },
      local: { ready, canControl: true, capabilities, effects: snapshot?.capabilities.effects ?? null },
    }
  }
  return { ...garden, ...app, near, stripOf }
}

const playing = <Hub>(lightId: string, hub: Hub) => ({ hub, lightId, createId: () => crypto.randomUUID() })

/** One light for each segment; of an effect that moves, its colours in their order. */
type Lights = RgbColor[]

/** As the editor draws it when it's opened with the design. */
function picture(design: StripEffectDesign): Lights {
  switch (design.kind) {
    case 'segment': {
      // Colour and brightness are stored apart and multiplied here: red 223 at 40 percent becomes
      // 89.2. A segment without an assignment has neither and comes out black.
      const colors = segmentColors(design)
      const percents = segmentPercents(design)
      return Array.from({ length: design.segmentCount }, (_, index) =>
        dimmed(rgbOf(colors.get(index)), percents.get(index) ?? 0),
      )
    }
    case 'doodle':
      // The values come in the map's insertion order, which has to be the order along the strip
      // for the comparison to hold.
      return [...doodleLights(doodleFromDesign(design).canvas).values()].map(rgbOf)
    case 'recipe':
      // One entry for each colour of each unit, not for each segment; lightsOfRecipe counts in the
      // same way when the scope is the whole endpoint.
      return cloudRecipeToBluetooth(design.recipe).units.flatMap(({ colors }) =>
        colors.map((color) => rgbOf(previewColor(color))),
      )
  }
}

const dark: RgbColor = { red: 0, green: 0, blue: 0 }

const dimmed = ({ red, green, blue }: RgbColor, percent: number): RgbColor => ({
  red: (red * percent) / 100,
  green: (green * percent) / 100,
  blue: (blue * percent) / 100,
})

/**
 * Takes #RRGGBB, so '#7751D8' gives 119, 81, 216. From other notations, such as rgb(119, 81, 216),
 * it takes the first three numbers. An undefined colour is black.
 */
function rgbOf(css = '#000000'): RgbColor {
  const channels = css.startsWith('#')
    ? [1, 3, 5].map((place) => Number.parseInt(css.slice(place, place + 2), 16))
    : (css.match(/\d+/g) ?? []).map(Number)
  const [red = 0, green = 0, blue = 0] = channels
  return { red, green, blue }
}

/**
 * Ranges are laid over a dark strip in their order, so a later one wins where two overlap. Start 2
 * with a count of 3 fills segments 2, 3 and 4. A strip without a show is all dark.
 */
function lightsOf(show: StripShow | null, count: number): Lights {
  if (show?.kind === 'recipe') return lightsOfRecipe(show.recipe, count)
  const lights = Array<RgbColor>(count).fill(dark)
  for (const { start, count: length, color } of show?.ranges ?? []) {
    lights.fill(hsvToRgb(hsvOfColor(color)), start, start + length)
  }
  return lights
}

function lightsOfRecipe({ units, ranges, scope }: BuiltInRecipe, count: number): Lights {
  const colors = units.map((unit) => unit.colors.map((color) => hsvToRgb(hsvOfColor(color))))
  // Ranges don't matter for this scope: the result is the list of colours that picture gives for a
  // recipe.
  if (scope === 'wholeEndpoint') return colors.flat()
  const lights = Array<RgbColor>(count).fill(dark)
  for (const { startIndex, segmentCount, unitRefs } of ranges) {
    // A range shows the first colour of the first unit it refers to. Without a reference it takes
    // unit 0, and without a colour it stays dark.
    lights.fill(colors[unitRefs[0] ?? 0]?.[0] ?? dark, startIndex, startIndex + segmentCount)
  }
  return lights
}

/** What the cloud leaves out stays as it was: here it would count as white. */
function lightsOfIntent(intent: StripCloudIntent | undefined, count: number): Lights {
  if (intent?.operation === 'applyRecipe') return lightsOfRecipe(cloudRecipeToBluetooth(intent.recipe), count)
  const lights = Array<RgbColor>(count).fill({ red: 255, green: 255, blue: 255 })
  for (const { startIndex, segmentCount, color } of intent?.ranges ?? []) {
    // The hue stays in degrees, while saturation and brightness go from percent to a share of 1:
    // 40 becomes 0.4.
    const { hueDegrees: hue, saturationPercent, brightnessPercent } = color
    const light = hsvToRgb({ hue, saturation: saturationPercent / 100, value: brightnessPercent / 100 })
    lights.fill(light, startIndex, startIndex + segmentCount)
  }
  return lights
}

/** A strip knows a few levels less than the screen. */
function expectAlike(played: Lights, shown: Lights) {
  // Lengths are checked first, because the comparison below walks over the shown lights alone and
  // would miss extra ones on the strip.
  expect(played).toHaveLength(shown.length)
  // An all-black picture would match a strip that is simply off, so each case has to light
  // something.
  expect(shown.some(({ red, green, blue }) => red + green + blue > 0)).toBe(true)
  const differing = shown.flatMap((light, index) => {
    const other = played[index] ?? dark
    const channels = ['red', 'green', 'blue'] as const
    // Each channel may be off by up to 3 of 255: for a shown 89.2, a played 87 passes and 85
    // doesn't. Differing lights are collected with their index, so a failure tells which segments
    // are wrong.
    return channels.some((channel) => Math.abs(light[channel] - other[channel]) > 3)
      ? [{ index, light, other }]
      : []
  })
  expect(differing).toEqual([])
}
