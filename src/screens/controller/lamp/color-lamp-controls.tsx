/*
 * Shows the controls of a lamp that has both white and colours, and turns what the user does into
 * changes for the parent's draft. The drafted lamp comes in through the props and each lasting
 * change goes out through `onLook`, `onSpeed` or `onBrightness`. Only the chosen place in the
 * palette and the position of the wheel are kept here. Both are lost when the white tab replaces
 * the colours.
 */
import { type ReactNode, useState } from 'react'
import { lampColorFromRgb, type MultiChannelLamp, rgbFromLampColor } from '../../../state/lamps'
import {
  brightnessOfNumbers,
  LampColorControls,
  LampModeTabs,
  type RgbColor,
  rgbToHsv,
} from '../../light-controls'
import { colorsForEffect, type LampDraft, withColor } from './lamp-draft'

type ColorLampControlsProps = {
  /** As drafted. */
  lamp: MultiChannelLamp
  hasWhite: boolean
  disabled: boolean
  /** The control of its white. */
  temperature: ReactNode
  onSpeed: (speed: number) => void
  onBrightness: (percent: number) => void
  onLook: (look: Partial<LampDraft['look']>) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/** For a lamp that shows either white or colours, steady or changing. */
export function ColorLampControls(props: ColorLampControlsProps) {
  const { lamp, hasWhite, disabled, temperature, onLook } = props
  return (
    <>
      <LampModeTabs
        value={lamp.colorMode}
        hasWhite={hasWhite}
        disabled={disabled}
        onChange={(colorMode) => onLook({ colorMode })}
      />
      {lamp.colorMode === 'cct' ? temperature : <Colors {...props} />}
    </>
  )
}

function Colors(props: ColorLampControlsProps) {
  const { lamp, disabled, onSpeed, onBrightness, onLook, onWheelGestureChange } = props
  const { colors, rgbEffect } = lamp
  const [chosenIndex, setChosenIndex] = useState(0)
  // Removing a colour can leave the chosen place past the end: with 2 left, place 2 becomes 1. An
  // empty palette gives -1, and the lamp's own colour steps in.
  const index = Math.min(chosenIndex, colors.length - 1)
  const chosen = colors[index] ?? lamp.color

  // The wheel turns to the chosen colour whenever that is another one.
  const place = `${colors.length} ${chosen.hex}`
  const [wheel, setWheel] = useState(() => ({ place, color: rgbToHsv(rgbFromLampColor(chosen)) }))
  // Set while rendering, so the wheel never appears with the old colour. The comparison keeps this
  // from looping.
  if (wheel.place !== place) setWheel({ place, color: rgbToHsv(rgbFromLampColor(chosen)) })
  const turnWheel = (color: typeof wheel.color) => setWheel((before) => ({ ...before, color }))

  function chooseEffect(effect: typeof rgbEffect) {
    // Effect and palette go out as one change, so the draft never pairs a new effect with the old
    // colours.
    onLook({ rgbEffect: effect, colors: colorsForEffect(effect, lamp, chosen, wheel.color) })
    setChosenIndex(0)
  }
  function select(next: number) {
    setChosenIndex(next)
    const color = colors[next]
    // Needed even when the same colour is tapped again: `place` doesn't change then, and a wheel
    // turned away would stay there.
    if (color) turnWheel(rgbToHsv(rgbFromLampColor(color)))
  }
  function add(wanted?: RgbColor) {
    const added = withColor(colors, wheel.color, wanted)
    if (!added) return
    // The very same array means the colour was there already, so it is only selected.
    if (added.colors === colors) return select(added.index)
    onLook({ colors: added.colors })
    setChosenIndex(added.index)
  }
  /** Where colours change, the wheel only shows the next one to add. */
  function commit(color: RgbColor) {
    if (rgbEffect !== 'static') return turnWheel(rgbToHsv(color))
    // With an empty palette the index is -1 and both slices are empty, which leaves just the new
    // colour.
    onLook({ colors: [...colors.slice(0, index), lampColorFromRgb(color), ...colors.slice(index + 1)] })
  }
  /** Lamps know no darkness but their brightness. Changing colours share one, so that numbers leave it alone. */
  function takeNumbers(color: RgbColor) {
    if (rgbEffect !== 'static') return commit(color)
    const brightness = brightnessOfNumbers(color, rgbFromLampColor(chosen), lamp.brightness)
    // A result of 0 sets the brightness to 1 and leaves the colour as it was.
    onBrightness(Math.max(1, brightness))
    if (brightness > 0) commit(color)
  }

  return (
    <LampColorControls
      effect={rgbEffect}
      speed={lamp.speed}
      colors={colors}
      selectedIndex={index}
      hsv={wheel.color}
      disabled={disabled}
      onEffect={chooseEffect}
      onSpeed={onSpeed}
      onSelect={select}
      onRemove={(removed) => onLook({ colors: colors.filter((_, place) => place !== removed) })}
      onAdd={add}
      onHsvChange={turnWheel}
      onCommit={commit}
      onNumbers={takeNumbers}
      onWheelGestureChange={onWheelGestureChange}
    />
  )
}
