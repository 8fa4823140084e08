// Everything that one doodle panel remembers while somebody paints.

import { createStore } from 'zustand/vanilla'
import type { BuiltInRecipe } from '../../light-protocol'
import { isSame } from '../merge-edits'
import { LIGHT_COLOR_PRESETS, type RgbColor } from './colors'
import {
  black,
  buildDoodleRecipe,
  clearDoodleCanvas,
  createDoodleCanvas,
  type DoodleCanvas,
  type DoodleDesign,
  type DoodleEffect,
  type DoodleTool,
  fillDoodleBackground,
  paintDoodleSegment,
} from './doodle-canvas'

/** A stroke travels as one recipe, not segment by segment. */
export const doodleSendDelayMs = 140

export type DoodleHost = {
  disabled: boolean
  /** Changes are only reported, not sent. */
  draftOnly: boolean
  onApply?: (recipe: BuiltInRecipe) => Promise<unknown>
  onDesignChange?: (design: DoodleDesign) => void
}

export type ColorTarget = 'brush' | 'background'

export type DoodleState = DoodleDesign & {
  tool: DoodleTool
  brushColor: RgbColor
  /** None until one is chosen: the eraser then leaves segments dark. */
  backgroundColor: RgbColor | null
  lastBackgroundColor: RgbColor
  backgroundBrightness: number
  /** As it was before the last stroke, filling or clearing. */
  before: DoodleCanvas | null
  syncState: 'idle' | 'syncing' | 'error'
}

export type DoodleEditor = ReturnType<typeof createDoodleEditor>

const [{ color: coral }] = LIGHT_COLOR_PRESETS

/** `host` gives the panel's newest wishes. */
export function createDoodleEditor(segmentCount: number, host: () => DoodleHost) {
  const store = createStore<DoodleState>(() => ({
    canvas: createDoodleCanvas(segmentCount, black, 0),
    effect: 'breathe',
    speed: 82,
    tool: 'brush',
    brushColor: coral,
    backgroundColor: null,
    lastBackgroundColor: coral,
    backgroundBrightness: 100,
    before: null,
    syncState: 'idle',
  }))
  /** As it was when the finger came down that is still there. */
  let touched: DoodleCanvas | null = null
  let pendingSend: ReturnType<typeof setTimeout> | undefined
  let generation = 0

  function changeDesign(change: Partial<DoodleDesign>) {
    store.setState(change)
    const { canvas, effect, speed } = store.getState()
    const { disabled, draftOnly, onApply, onDesignChange } = host()
    if (disabled) return
    if (draftOnly) onDesignChange?.({ canvas, effect, speed })
    else if (onApply) sendSoon({ canvas, effect, speed }, onApply)
  }

  function sendSoon(design: DoodleDesign, onApply: NonNullable<DoodleHost['onApply']>) {
    clearTimeout(pendingSend)
    const sent = ++generation
    store.setState({ syncState: 'syncing' })

    pendingSend = setTimeout(async () => {
      const syncState = await send(design, onApply)
      if (sent === generation) store.setState({ syncState })
    }, doodleSendDelayMs)
  }

  async function send(design: DoodleDesign, onApply: NonNullable<DoodleHost['onApply']>) {
    try {
      await onApply(buildDoodleRecipe(design))
      return 'idle'
    } catch {
      return 'error'
    }
  }

  /** With the colour that the sheet shows, also where none was chosen yet. */
  function fillBackground() {
    const { canvas, backgroundColor, lastBackgroundColor, backgroundBrightness } = store.getState()
    const color = backgroundColor ?? lastBackgroundColor
    store.setState({ backgroundColor: color })
    cover(fillDoodleBackground(canvas, color, backgroundBrightness))
  }

  function cover(canvas: DoodleCanvas) {
    const { canvas: covered, before } = store.getState()
    // A finger on the wheel fills the strip many times.
    const hasPainting = covered.some((cell) => !cell.background)
    store.setState({ before: hasPainting ? covered : before })
    changeDesign({ canvas })
  }

  return {
    store,

    /** Starts again on a dark strip. */
    reset(count: number) {
      // What was drawn for another length would be refused.
      clearTimeout(pendingSend)
      generation += 1
      store.setState({ canvas: createDoodleCanvas(count, black, 0), before: null, syncState: 'idle' })
    },

    /** Shows a design without sending it. */
    load({ canvas, effect, speed }: DoodleDesign, restoresBackground: boolean) {
      const background = restoresBackground && shiningBackground(canvas)
      const painted = canvas.find((cell) => !cell.background)
      store.setState({
        canvas,
        before: null,
        effect,
        speed,
        ...(background && {
          backgroundColor: background.color,
          lastBackgroundColor: background.color,
          backgroundBrightness: background.brightness,
        }),
        ...(painted && { brushColor: painted.color }),
      })
    },

    /** All that one finger paints is one stroke. */
    touch(isTouched: boolean) {
      touched = isTouched ? store.getState().canvas : null
    },

    paint(index: number) {
      const { canvas, tool, brushColor, backgroundColor, backgroundBrightness } = store.getState()
      const brightness = backgroundColor ? backgroundBrightness : 0
      const painted = paintDoodleSegment(
        canvas,
        index,
        tool,
        brushColor,
        backgroundColor ?? black,
        brightness,
      )
      // A tap that changes nothing leaves the step before it to be undone.
      if (!isSame(painted[index], canvas[index])) store.setState({ before: touched ?? canvas })
      changeDesign({ canvas: painted })
    },

    clear() {
      store.setState({ backgroundColor: null })
      cover(clearDoodleCanvas(store.getState().canvas, black, 0))
    },

    /** One step back. */
    undo() {
      const { before, backgroundBrightness } = store.getState()
      if (!before) return
      const background = shiningBackground(before)
      store.setState({
        before: null,
        backgroundColor: background?.color ?? null,
        backgroundBrightness: background?.brightness ?? backgroundBrightness,
      })
      changeDesign({ canvas: before })
    },

    chooseTool(tool: DoodleTool) {
      store.setState({ tool })
    },

    /** A background colour takes the whole strip at once. */
    chooseColor(target: ColorTarget, color: RgbColor) {
      if (target === 'brush') {
        // Whoever chooses it wants to paint with it.
        store.setState({ brushColor: color, tool: 'brush' })
        return
      }
      // Whoever chooses a colour wants to see it.
      const backgroundBrightness = store.getState().backgroundBrightness || 100
      store.setState({ backgroundColor: color, lastBackgroundColor: color, backgroundBrightness })
      fillBackground()
    },

    /** While the slider moves; `fillBackground` follows when it is let go. */
    dimBackground(backgroundBrightness: number) {
      store.setState({ backgroundBrightness })
    },

    fillBackground,

    chooseEffect(effect: DoodleEffect) {
      changeDesign({ effect })
    },

    /** Only shown; `changeSpeed` follows when the slider is let go. */
    showSpeed(speed: number) {
      store.setState({ speed })
    },

    changeSpeed(speed: number) {
      changeDesign({ speed })
    },

    /** What is not on its way yet stays here. */
    close() {
      clearTimeout(pendingSend)
    },
  }
}

/** A dark one was never chosen: the next colour would be as dark. */
const shiningBackground = (canvas: DoodleCanvas) =>
  canvas.find((cell) => cell.background && cell.brightness > 0)
