// The colours that segments were last painted in. A strip doesn't tell them, so the phone remembers.

import { isPlainRecord } from '../../domain'
import type { Rgb8Color } from '../../light-protocol'
import { type KeyValueStorage, keyValueStorage } from '../../platform/key-value'
import type { RgbColor } from '../light-controls/colors'

/** From 0 to 255 each. */
export type LightChannelColor = RgbColor

/** By segment, in the one form "rgb(255, 166, 103)". */
export type SegmentColors = ReadonlyMap<number, string>

/**
 * Loading and saving both build the key here, so a change to its form leaves earlier colours
 * unread. An id such as "a/b" is written as "a%2Fb".
 */
const storageKey = (lightId: string) => `garden.light.segment-colors.v1.${encodeURIComponent(lightId)}`

/** Nothing for a strip that had another length, or other segments, when it was painted. */
export async function loadSegmentColorPreview(
  lightId: string,
  topologyRevision: number,
  storage: KeyValueStorage = keyValueStorage,
): Promise<Map<number, string>> {
  // A failed read counts as nothing remembered, so the caller gets an empty map and no error.
  const text = await storage.getItem(storageKey(lightId)).catch(() => null)
  const stored = parsed(text)
  const isUsable =
    isPlainRecord(stored) && stored.version === 1 && stored.topologyRevision === topologyRevision
  if (!isUsable || !isPlainRecord(stored.colors)) return new Map()
  // Entries are judged one by one: a key such as "-1" or a malformed colour is dropped, and the
  // rest stay.
  const colors = Object.entries(stored.colors).filter(
    (entry): entry is [string, string] => wholeNumber.test(entry[0]) && isColorText(entry[1]),
  )
  return new Map(colors.map(([index, color]) => [Number(index), color]))
}

/**
 * Replaces the whole record, so `colors` must hold every segment to be remembered. Unlike loading,
 * a failed write reaches the caller.
 */
export async function saveSegmentColorPreview(
  lightId: string,
  topologyRevision: number,
  colors: SegmentColors,
  storage: KeyValueStorage = keyValueStorage,
): Promise<void> {
  // The loader accepts only this version number. Object keys turn segment 12 into "12", which it
  // turns back.
  const record = { version: 1, topologyRevision, colors: Object.fromEntries(colors) }
  await storage.setItem(storageKey(lightId), JSON.stringify(record))
}

/**
 * Broken JSON gives null instead of throwing.
 */
function parsed(text: string | null): unknown {
  try {
    return text && JSON.parse(text)
  } catch {
    return null
  }
}

const wholeNumber = /^\d+$/
/**
 * Must match what `lightColorCss` writes, down to the spaces, or saved colours are dropped on
 * loading.
 */
const isColorText = (value: unknown) =>
  typeof value === 'string' && /^rgb\(\d{1,3}, \d{1,3}, \d{1,3}\)$/.test(value)

/**
 * Gives a new map and leaves `colors` as it was. If a segment is painted twice, the later colour
 * wins.
 */
export function mergeSegmentColorPreview(
  colors: SegmentColors,
  painted: Iterable<readonly [number, LightChannelColor]>,
): Map<number, string> {
  const merged = new Map(colors)
  for (const [index, color] of painted) merged.set(index, lightColorCss(color))
  return merged
}

/** White light makes the colour paler. */
export function withWhitesMixedIn({ red, green, blue, ...whites }: LightChannelColor): Rgb8Color {
  const { white = 0, coolWhite = 0, warmWhite = 0, yellow = 0 } = whites
  // The strongest white counts, not the sum: with white 50 and warm white 80, a red of 100 becomes
  // 180, and one of 200 stops at 255.
  const brightest = Math.max(white, coolWhite, warmWhite, yellow)
  const mixed = (channel: number) => Math.min(255, channel + brightest)
  return { red: mixed(red), green: mixed(green), blue: mixed(blue) }
}

export function lightColorCss(color: LightChannelColor): string {
  const { red, green, blue } = withWhitesMixedIn(color)
  return `rgb(${red}, ${green}, ${blue})`
}

/** What `lightColorCss` wrote. */
export function colorFromCss(text: string | undefined): LightChannelColor | null {
  // Missing text, or fewer than three numbers, gives null. The whites were mixed in on writing and
  // can't be had back.
  const [red, green, blue] = text?.match(/\d+/g)?.map(Number) ?? []
  return red === undefined || green === undefined || blue === undefined ? null : { red, green, blue }
}

const channels = ['red', 'green', 'blue', 'white', 'coolWhite', 'warmWhite', 'yellow'] as const

/**
 * A channel that is absent differs from one that is 0.
 */
export const sameLightColorChannels = (a: LightChannelColor, b: LightChannelColor) =>
  channels.every((channel) => a[channel] === b[channel])
