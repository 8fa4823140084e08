/*
 * Pins down how a layer program is turned into something a simpler strip can show. The first group
 * checks the colours computed for each segment of a static program. The second checks the plan
 * built on top of them: runs of equal colours, a single colour, or a built-in scene with its
 * parameters. The last table covers the programs that are refused, by the exact text the user
 * gets. Programs come from the shared fixture, whose default layer is a moving one over ten
 * segments.
 */
import { describe, expect, test } from 'vitest'
import { createLightDiyCompatibilityPlan } from './diy-compatibility-plan'
import { layer, programOf, rgbw } from './diy-layer.fixture'
import type { DiyLayer } from './diy-layer-program'
import { renderStaticDiyColors } from './static-diy-colors'

const strip = {
  segmentColorAvailable: true,
  topologyRevision: 4,
  supportedSceneIds: new Set([208, 209, 216, 217]),
}
const plainStrip = { ...strip, segmentColorAvailable: false }
/**
 * The changes given to a layer replace whole groups, so a test that alters one field of a group
 * spreads the default group first.
 */
const { brightness, color, motion } = layer('a')

const red = rgbw(255, 0, 0)
const blue = rgbw(0, 0, 255)
const black = rgbw(0, 0, 0)

/**
 * A static red layer that keeps the other defaults: colours spread over the segments as a forward
 * gradient, at an even brightness of 100 percent.
 */
function paint(id: string, selectedSegments: number[], changes: Partial<DiyLayer> = {}): DiyLayer {
  return layer(id, { effect: 'static', selectedSegments, palette: [red], ...changes })
}

describe('static colours', () => {
  // Four segments divide the way from red to blue into thirds: red falls 255, 170, 85, 0 while
  // blue rises by the same steps.
  const gradient = [red, rgbw(170, 0, 85), rgbw(85, 0, 170), blue]
  const twoColors = { palette: [red, blue] }

  // The first case lists its segments out of order, yet the gradient follows their place on the
  // strip. Colours in turn count selected segments, not positions: with 0, 1 and 3 selected,
  // segment 3 is the third and gets red again. The ramp from 0 to 100 percent over three segments
  // gives 0, 50 and 100, so a red of 200 becomes 0, 100 and 200. In the last case 29 percent of 50
  // is 14.5 on paper, and 14 is expected.
  test.each<[string, DiyLayer, ReturnType<typeof rgbw>[]]>([
    ['a gradient', paint('a', [3, 1, 0, 2], twoColors), gradient],
    [
      'a gradient backwards',
      paint('a', [0, 1, 2, 3], { ...twoColors, color: { ...color, direction: 'reverse' } }),
      [...gradient].reverse(),
    ],
    [
      'colours in turn',
      paint('a', [0, 1, 3], { ...twoColors, color: { ...color, gradientEnabled: false } }),
      [red, blue, black, red],
    ],
    [
      'a random pattern',
      paint('a', [0, 1, 2], { ...twoColors, color: { ...color, distribution: 'random' } }),
      [red, blue, red, black],
    ],
    [
      'one colour for all',
      paint('a', [0, 1, 2, 3], { ...twoColors, color: { ...color, distribution: 'uniform' } }),
      [red, red, red, red],
    ],
    ['the first colour on a single segment', paint('a', [2], twoColors), [black, black, red, black]],
    [
      'a ramp of brightness',
      paint('a', [0, 1, 2], {
        palette: [rgbw(200, 100, 0)],
        brightness: { ...brightness, mode: 'ramp', minimum: 0 },
      }),
      [black, rgbw(100, 50, 0), rgbw(200, 100, 0), black],
    ],
    [
      'a dimmed channel just below the half',
      paint('a', [0], { palette: [rgbw(50, 0, 0)], brightness: { ...brightness, maximum: 29 } }),
      [rgbw(14, 0, 0), black, black, black],
    ],
  ])('%s', (_, staticLayer, colors) => {
    expect(renderStaticDiyColors(programOf([staticLayer], { segmentCount: 4 }))).toEqual(colors)
  })

  test('the top layer hides the ones below; disabled and moving layers paint nothing', () => {
    // Later layers lie on top, so blue wins segment 1. The last two layers would cover segment 0
    // if they painted, and segment 2 stays black because nothing selects it.
    const layers = [
      paint('red', [0, 1]),
      paint('blue', [1], { palette: [blue] }),
      paint('off', [0], { enabled: false, palette: [blue] }),
      layer('flow', { selectedSegments: [0] }),
    ]
    expect(renderStaticDiyColors(programOf(layers, { segmentCount: 3 }))).toEqual([red, blue, black])
  })
})

describe('the plan', () => {
  test('a static program paints segment by segment', () => {
    // Blue in the middle splits red into two runs. Segments 8 and 9 are in no layer but still get
    // an explicit black, so the assignments cover all ten.
    const layers = [paint('red', [0, 1, 2, 3, 4, 5, 6, 7]), paint('blue', [3, 4], { palette: [blue] })]
    expect(createLightDiyCompatibilityPlan(programOf(layers), strip)).toEqual({
      kind: 'static-segments',
      assignments: [
        { start: 0, end: 2, color: red },
        { start: 3, end: 4, color: blue },
        { start: 5, end: 7, color: red },
        { start: 8, end: 9, color: black },
      ],
      topologyRevision: 4,
      summary: '静态 DIY 已应用到 10 个分段',
    })
  })

  test('a strip of one colour takes a program of one segment', () => {
    expect(
      createLightDiyCompatibilityPlan(programOf([paint('a', [0])], { segmentCount: 1 }), plainStrip),
    ).toEqual({
      kind: 'static-global',
      color: red,
      summary: '静态 DIY 已应用到整条灯带',
    })
  })

  // Scene colours carry no white channel. The default palette has three colours, of which breathe
  // takes one and chase two.
  const [first, second] = layer('a').palette.map(({ red, green, blue }) => ({ red, green, blue }))

  // Colour change and motion get different speeds, 11 and 22, so the expected number shows which
  // group each effect reads.
  test.each<[DiyLayer['effect'], number, object, string]>([
    ['breathe', 208, { speed: 11, intensity: 100, colors: [first] }, '已启动整条灯带的呼吸效果'],
    ['gradient', 209, { speed: 11 }, '已启动整条灯带的渐变效果'],
    ['flow', 216, { speed: 22, intensity: 100, direction: 'reverse' }, '已启动整条灯带的流动效果'],
    [
      'chase',
      217,
      { speed: 22, intensity: 100, direction: 'reverse', colors: [first, second] },
      '已启动整条灯带的追逐效果',
    ],
  ])('%s runs scene %i', (effect, sceneId, parameters, summary) => {
    const moving = layer('a', {
      effect,
      color: { ...color, changeSpeed: 11 },
      motion: { ...motion, speed: 22, direction: 'reverse' },
    })
    // The disabled static layer must not count; otherwise the plan would be refused as a mix of
    // moving and static layers.
    const program = programOf([moving, paint('off', [0], { enabled: false })])
    expect(createLightDiyCompatibilityPlan(program, strip)).toEqual({
      kind: 'scene',
      effect,
      sceneId,
      parameters,
      summary,
    })
  })

  const flow = layer('flow')
  // The second case breaks two rules, two moving layers and a static one beside them, and so fixes
  // which message comes first.
  test.each([
    ['请至少启用一个已选择分段的图层', [layer('a', { enabled: false }), paint('b', [])], strip],
    ['设备一次只能运行一个动态图层，请仅保留一个动态图层', [flow, layer('b'), paint('c', [0])], strip],
    ['当前协议无法同时下发动态图层与其他图层', [flow, paint('b', [0])], strip],
    ['当前灯带不支持逐段配色，无法应用多色静态 DIY', [paint('a', [0])], plainStrip],
    ['当前设备没有声明“流动”对应的场景', [flow], { ...strip, supportedSceneIds: new Set([208]) }],
  ])('%s', (message, layers, target) => {
    // An error object makes the whole message count, where a plain string would also match a part
    // of it.
    expect(() => createLightDiyCompatibilityPlan(programOf(layers), target)).toThrow(new Error(message))
  })
})
