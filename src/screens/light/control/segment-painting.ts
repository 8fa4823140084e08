// Single segments in colours of their own. A finger is faster than a strip: what changes while a paint is on its way
// waits, and then goes out together, so that the strip always gets the newest colour of each segment.

import { createStore } from 'zustand/vanilla'
import { isOutdatedWish, type Wish } from '../../../device-hub'
import { type KeyValueStorage, keyValueStorage } from '../../../platform/key-value'
import { type SegmentPattern, segmentsOfPattern } from '../../light-controls/segment-patterns'
import { lightEmitterColorChannels } from '../../light-controls/white-emitters'
import {
  colorFromCss,
  type LightChannelColor,
  loadSegmentColorPreview,
  mergeSegmentColorPreview,
  type SegmentColors,
  sameLightColorChannels,
  saveSegmentColorPreview,
} from '../segment-colors'
import { segmentPaintColorForSource } from '../segment-control'
import type { LightDesk } from './light-desk'

/** The brightness is a byte. */
type Paint = { color: LightChannelColor; brightness: number }

export type SegmentPaintingState = {
  /** In the order in which they were chosen. */
  selected: ReadonlySet<number>
  /** As shown on the strip's picture. */
  preview: SegmentColors
  /** What each segment was given last. */
  paints: ReadonlyMap<number, Paint>
  /** Percent, of the slider. */
  brightness: number
  syncState: 'idle' | 'syncing' | 'error'
}

const unpainted = { preview: new Map(), paints: new Map(), brightness: 100 }

export function createSegmentPainting(desk: LightDesk, storage: KeyValueStorage = keyValueStorage) {
  const store = createStore<SegmentPaintingState>(() => ({
    ...unpainted,
    selected: new Set(),
    syncState: 'idle',
  }))
  const { getState: get, setState: set } = store
  let confirmed: SegmentColors = new Map()
  let waiting = new Map<number, Paint>()
  let lastPaint = 0
  /** The strip whose segments these are: one of another length has others. */
  let revision: number | null = null
  let strip = 0

  function followStrip() {
    const { previewRevision } = desk.get().can
    if (strip > 0 && previewRevision === revision) return
    revision = previewRevision
    strip += 1
    confirmed = new Map()
    waiting = new Map()
    const { segmentCount } = desk.get().can.segments
    const selected = new Set([...get().selected].filter((index) => index < segmentCount))
    set({ ...unpainted, selected, syncState: 'idle' })
    if (revision !== null) void showStored(revision, strip)
  }

  async function showStored(topologyRevision: number, forStrip: number) {
    const preview = await loadSegmentColorPreview(desk.lightId, topologyRevision, storage)
    if (forStrip !== strip || get().preview.size > 0) return
    confirmed = preview
    set({ preview })
  }

  const isLocked = () => !desk.get().light.canControl || !desk.get().can.segments.available

  function select(selected: ReadonlySet<number>) {
    const [first] = selected
    const brightness = first === undefined ? 255 : brightnessOf(first)
    set({ selected, brightness: Math.round((brightness * 100) / 255) })
  }

  const brightnessOf = (index: number) => get().paints.get(index)?.brightness ?? 255

  /** What segments get for a colour: through the cloud without white. */
  function paintColor(color: LightChannelColor) {
    const { can, whites } = desk.get()
    const withWhites = lightEmitterColorChannels(whites, can.segmentWhites, color)
    return segmentPaintColorForSource(can.segments.source, color, withWhites)
  }

  function paint(painted: ReadonlyMap<number, Paint>) {
    for (const [index, one] of painted) waiting.set(index, one)
    set({ paints: new Map([...get().paints, ...painted]), syncState: 'syncing' })
    return flushSegmentPaints()
  }

  async function paintSelected(color: LightChannelColor) {
    const { selected, preview } = get()
    if (selected.size === 0) return
    const painted = new Map([...selected].map((index) => [index, { color, brightness: brightnessOf(index) }]))
    set({ preview: mergeSegmentColorPreview(preview, colorsOf(painted)) })
    await paint(painted)
  }

  /** Each paint takes its place in the light's line, and the one whose turn comes takes along all that waits. */
  async function flushSegmentPaints() {
    if (!desk.get().can.segments.available || waiting.size === 0) return
    const flushed = strip
    const isSameStrip = () => flushed === strip
    lastPaint += 1
    const paint = lastPaint
    const end = (state: Partial<SegmentPaintingState>) => {
      if (isSameStrip() && paint === lastPaint) set(state)
    }
    await desk.attempt('light.segmentSyncFailed', async () => {
      try {
        await desk.ask({ on: true, look: true }, async (wish) => {
          await desk.ensureLightPowerOn(wish)
          if (isSameStrip()) await sendWaiting(wish, isSameStrip)
        })
        end({ syncState: 'idle' })
      } catch (error) {
        if (!isSameStrip()) return
        if (!isOutdatedWish(error)) {
          set({ syncState: 'error' })
          throw error
        }
        // The light was switched off, or shows something else by now.
        if (paint === lastPaint) waiting = new Map()
        end({ preview: confirmed, syncState: 'idle' })
      }
    })
  }

  async function sendWaiting(wish: Wish, isSameStrip: () => boolean) {
    const batch = waiting
    waiting = new Map()
    const assignments = [...batch]
      .sort(([first], [second]) => first - second)
      .map(([index, one]) => ({ start: index, end: index, ...one }))
    const { can, capabilities } = desk.get()
    const topologyRevision =
      can.segments.source === 'ble' ? (capabilities?.topology?.topologyRevision ?? 0) : 0
    try {
      await desk.sendSurely(wish, 'light.unconfirmedSegments', 'light.color.paintSegments', {
        assignments,
        topologyRevision,
      })
    } catch (error) {
      if (isSameStrip()) waiting = new Map([...batch, ...waiting])
      throw error
    }
    desk.forgetColor()
    if (isSameStrip()) confirm(batch)
  }

  /** What was changed again meanwhile isn't on the strip yet. */
  function confirm(batch: ReadonlyMap<number, Paint>) {
    const settled = new Map(
      [...batch].filter(([index, sent]) => {
        const newer = waiting.get(index)
        return (
          !newer || (newer.brightness === sent.brightness && sameLightColorChannels(newer.color, sent.color))
        )
      }),
    )
    if (settled.size === 0) return
    const colors = colorsOf(settled)
    confirmed = mergeSegmentColorPreview(confirmed, colors)
    set({ preview: mergeSegmentColorPreview(get().preview, colors) })
    // Only a memory for later: nothing is lost that anybody sees now.
    if (revision !== null) saveSegmentColorPreview(desk.lightId, revision, confirmed, storage).catch(() => {})
  }

  return {
    store,
    followStrip,

    selectSegment(index: number, isSelected: boolean) {
      if (isLocked()) return
      const selected = new Set(get().selected)
      if (isSelected) selected.add(index)
      else selected.delete(index)
      select(selected)
    },
    selectSegmentPattern(pattern: SegmentPattern) {
      if (isLocked()) return
      select(segmentsOfPattern(pattern, desk.get().can.segments.segmentCount, get().selected))
    },

    async applySegmentBrightness(percent: number) {
      if (isLocked()) return
      const { selected, paints, preview } = get()
      set({ brightness: percent })
      if (selected.size === 0) return
      const brightness = Math.round((percent * 255) / 100)
      const color = paintColor(desk.get().color)
      // Of what was painted before this screen was opened, only the picture is known.
      const colorOf = (index: number) => paints.get(index)?.color ?? colorFromCss(preview.get(index)) ?? color
      await paint(new Map([...selected].map((index) => [index, { color: colorOf(index), brightness }])))
    },
    async pickSegmentColor(color: LightChannelColor) {
      if (!isLocked()) await paintSelected(paintColor(color))
    },
    async applySegmentEmitters() {
      const { whites, can, color } = desk.get()
      if (!isLocked()) await paintSelected(lightEmitterColorChannels(whites, can.segmentWhites, color))
    },
    /** The whole strip was painted in one go. */
    notePaintedStrip(color: LightChannelColor) {
      const { segmentCount } = desk.get().can
      const paints = new Map(
        Array.from({ length: segmentCount }, (_, index) => [index, { color, brightness: 255 }]),
      )
      set({ paints, preview: mergeSegmentColorPreview(get().preview, colorsOf(paints)) })
    },
  }
}

const colorsOf = (paints: ReadonlyMap<number, Paint>) =>
  [...paints].map(([index, { color }]) => [index, color] as const)
