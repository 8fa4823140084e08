/*
 * Checks what is stored, painted and sent for a light's colours. Painted segments go through
 * merge, save and load against an in-memory style key-value storage, including stored text that
 * save wouldn't write. The other tests call pure functions that build paint and music parameters,
 * or choose between Bluetooth and the cloud for segment control.
 */
import { expect, test } from 'vitest'
import { createKeyValueStorage } from '../../platform/key-value.node'
import { DEFAULT_MUSIC_CONFIG, musicCommandParameters } from './music-config'
import { loadSegmentColorPreview, mergeSegmentColorPreview, saveSegmentColorPreview } from './segment-colors'
import {
  cloudWholeStripPaintParameters,
  effectiveLightSegmentControl,
  wholeStripPaintParameters,
} from './segment-control'

test('painted colours come back for the same strip of the same length', async () => {
  const storage = createKeyValueStorage()
  const colors = mergeSegmentColorPreview(new Map([[7, 'rgb(1, 2, 3)']]), [
    [3, { red: 250, green: 0, blue: 0, white: 40 }],
    [4, { red: 0, green: 0, blue: 9, coolWhite: 10, yellow: 30 }],
  ])
  // White is mixed into the three channels and capped: 250 + 40 becomes 255. Of cool white 10 and
  // yellow 30 just 30 is added, not their sum, so blue 9 becomes 39. Segment 7 keeps its earlier
  // colour.
  expect([...colors.values()]).toEqual(['rgb(1, 2, 3)', 'rgb(255, 40, 40)', 'rgb(30, 30, 39)'])
  await saveSegmentColorPreview('a/b:c', 4, colors, storage)
  // The strip's id is percent-encoded within the key. Segment 7 was put in first but is written
  // last, since JavaScript objects list whole-number keys in ascending order.
  expect(await storage.getItem('garden.light.segment-colors.v1.a%2Fb%3Ac')).toBe(
    '{"version":1,"topologyRevision":4,"colors":{"3":"rgb(255, 40, 40)","4":"rgb(30, 30, 39)","7":"rgb(1, 2, 3)"}}',
  )
  expect(await loadSegmentColorPreview('a/b:c', 4, storage)).toEqual(colors)
  // Colours saved under revision 4 are not shown for revision 5, where the same number may mean
  // another segment.
  expect(await loadSegmentColorPreview('a/b:c', 5, storage)).toEqual(new Map())
})

test('what is no colour of a segment is left out', async () => {
  const storage = createKeyValueStorage()
  // Puts raw text under the strip's key without going through save, so that load meets entries of
  // a wrong shape.
  const load = async (text: string) => {
    await storage.setItem('garden.light.segment-colors.v1.strip', text)
    return [...(await loadSegmentColorPreview('strip', 1, storage))]
  }
  const color = 'rgb(10, 20, 30)'
  const colors = {
    3: color,
    x: color,
    '-1': color,
    2.5: color,
    4: 'rgb(10,20,30)',
    5: 'rgb(300, 0, 0)',
    6: 7,
  }
  // A key must be a whole number from 0 up, and a value must be text spelt with the spaces. The
  // form is checked, not the range: 300 comes through.
  expect(await load(JSON.stringify({ version: 1, topologyRevision: 1, colors }))).toEqual([
    [3, color],
    [5, 'rgb(300, 0, 0)'],
  ])
  // Text that can't be parsed, or has another shape or version, gives no colours instead of an
  // error.
  for (const text of ['', '{', '[]', '{"version":2}', '{"version":1,"topologyRevision":1,"colors":null}']) {
    expect(await load(text)).toEqual([])
  }
})

test('a whole strip is painted from its first segment to its last', () => {
  const color = { red: 1, green: 2, blue: 3 }
  // Both ends are included, so ten segments run from 0 to 9.
  expect(wholeStripPaintParameters(10, 3, color)).toEqual({
    topologyRevision: 3,
    assignments: [{ start: 0, end: 9, color }],
  })
  expect(() => wholeStripPaintParameters(0, 3, color)).toThrow('light_segment_count_invalid')
  expect(() => wholeStripPaintParameters(10, -1, color)).toThrow('light_topology_revision_invalid')
  expect(() => cloudWholeStripPaintParameters(0, color)).toThrow('light_cloud_segment_count_invalid')
  // The cloud variant takes no revision from its caller and sends 0.
  expect(cloudWholeStripPaintParameters(2, color).topologyRevision).toBe(0)
})

const offered = { available: true, activeSegmentCount: 24, unavailableReason: null } as const

// Bluetooth wins where it is available, and its count of 0 becomes one segment. For the cloud, an
// empty list of modes rules nothing out, while a list with colour temperature alone does: the
// count is then 1, although 24 are offered.
test.each([
  { bleAvailable: true, modes: [], control: { available: true, segmentCount: 1, source: 'ble' } },
  {
    bleAvailable: false,
    modes: ['colorTemperature'] as const,
    control: { available: false, segmentCount: 1 },
  },
  { bleAvailable: false, modes: [], control: { available: true, segmentCount: 24, source: 'cloud' } },
  {
    bleAvailable: false,
    modes: ['hueSaturation', 'colorTemperature'] as const,
    control: { available: true, segmentCount: 24, source: 'cloud' },
  },
])('segments with Bluetooth $bleAvailable and cloud colours $modes', ({ bleAvailable, modes, control }) => {
  const cloudState = { segmentControl: offered, supportedColorModes: [...modes] }
  expect(
    effectiveLightSegmentControl({ bleReady: true, bleAvailable, bleSegmentCount: 0, cloudState }),
  ).toMatchObject(control)
})

test('the music command names colours only where the user chose them', () => {
  const plain = musicCommandParameters(DEFAULT_MUSIC_CONFIG, false)
  expect(plain).toMatchObject({ enabled: false, source: 'controller-microphone' })
  // In automatic mode the key itself is absent, not merely undefined.
  expect(Object.keys(plain)).not.toContain('colors')
  const manual = { ...DEFAULT_MUSIC_CONFIG, inputSource: 'phone', colorMode: 'manual', colors: [] } as const
  // An empty list is filled with the single colour, so a manual command still has one to play.
  expect(musicCommandParameters(manual, true)).toMatchObject({
    source: 'phone-microphone',
    colors: [DEFAULT_MUSIC_CONFIG.color],
  })
  // Taking the colour out by destructuring leaves a config without that key, which the command
  // must then lack too.
  const { color, ...withoutColor } = { ...manual, colors: [DEFAULT_MUSIC_CONFIG.color] }
  expect(musicCommandParameters(withoutColor, true)).not.toHaveProperty('color')
  expect(musicCommandParameters(withoutColor, true).colors).toEqual([color])
})
