import { type ReactNode, useState } from 'react'
import { CONTROLLER_PREVIEW_MAX_COLORS } from '../../../domain/controller'
import { useTx } from '../../../i18n'
import {
  type LampColor,
  lampColorFromRgb,
  type MultiChannelLamp,
  rgbFromLampColor,
} from '../../../state/preview'
import {
  CapabilityTabs,
  ColorCard,
  type HsvColor,
  hsvToRgb,
  type RgbColor,
  rgbToHsv,
  SliderCard,
} from '../../light-controls'
import { colorsForEffect, fewestColors, type LampDraft, withColor } from './lamp-draft'

type ColorLampControlsProps = {
  /** As drafted. */
  lamp: MultiChannelLamp
  hasWhite: boolean
  disabled: boolean
  /** The control of its white. */
  temperature: ReactNode
  onSpeed: (speed: number) => void
  onLook: (look: Partial<LampDraft['look']>) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/** For a lamp that shows either white or colours, steady or changing. */
export function ColorLampControls(props: ColorLampControlsProps) {
  const { lamp, hasWhite, disabled, temperature, onLook } = props
  const t = useTx()
  return (
    <>
      <CapabilityTabs
        options={[
          { value: 'cct', label: t('mcl.cctMode'), disabled: disabled || !hasWhite },
          { value: 'rgb', label: t('mcl.rgbMode'), disabled },
        ]}
        value={lamp.colorMode}
        onChange={(colorMode) => onLook({ colorMode })}
      />
      {lamp.colorMode === 'cct' ? temperature : <Colors {...props} />}
    </>
  )
}

function Colors({ lamp, disabled, onSpeed, onLook, onWheelGestureChange }: ColorLampControlsProps) {
  const { colors, rgbEffect } = lamp
  const t = useTx()
  const [chosenIndex, setChosenIndex] = useState(0)
  const index = Math.min(chosenIndex, colors.length - 1)
  const chosen = colors[index] ?? lamp.color

  // The wheel turns to the chosen colour whenever that is another one.
  const placeOf = ({ hex }: LampColor) => `${colors.length} ${hex}`
  const place = placeOf(chosen)
  const [wheel, setWheel] = useState(() => ({ place, color: rgbToHsv(rgbFromLampColor(chosen)) }))
  if (wheel.place !== place) setWheel({ place, color: rgbToHsv(rgbFromLampColor(chosen)) })
  const turnWheel = (color: HsvColor) => setWheel((before) => ({ ...before, color }))

  const isMoving = rgbEffect !== 'static'
  const fewest = fewestColors(rgbEffect)

  function chooseEffect(effect: typeof rgbEffect) {
    onLook({ rgbEffect: effect, colors: colorsForEffect(effect, lamp, chosen, wheel.color) })
    setChosenIndex(0)
  }
  function select(next: number) {
    setChosenIndex(next)
    const color = colors[next]
    if (color) turnWheel(rgbToHsv(rgbFromLampColor(color)))
  }
  function add(wanted?: RgbColor) {
    const added = withColor(colors, wheel.color, wanted)
    if (!added) return
    if (added.colors === colors) return select(added.index)
    onLook({ colors: added.colors })
    setChosenIndex(added.index)
  }
  function remove(removed: number) {
    if (colors.length > fewest) onLook({ colors: colors.toSpliced(removed, 1) })
  }
  const replaceChosen = (color: LampColor) => onLook({ colors: colors.toSpliced(index, 1, color) })
  /** Where colours change, the wheel only shows the next one to add. */
  function commit(color: RgbColor) {
    if (isMoving) turnWheel(rgbToHsv(color))
    else replaceChosen(lampColorFromRgb(color))
  }
  function followFinger(color: HsvColor) {
    if (isMoving) return turnWheel(color)
    const shown = lampColorFromRgb(hsvToRgb(color))
    // The wheel stays under the finger: it knows finer steps than the colour.
    setWheel({ place: placeOf(shown), color })
    replaceChosen(shown)
  }

  return (
    <>
      <CapabilityTabs
        options={(['static', 'cycle', 'pulse'] as const).map((value) => ({
          value,
          label: t(`mcl.rgbEffects.${value}`),
          disabled,
        }))}
        value={rgbEffect}
        onChange={chooseEffect}
      />
      {isMoving && (
        <SliderCard
          label={t('mcl.speed')}
          value={lamp.speed}
          minimum={1}
          suffix=""
          disabled={disabled}
          onChange={onSpeed}
        />
      )}
      <ColorCard
        colors={colors}
        selectedIndex={index}
        hsv={wheel.color}
        disabled={disabled}
        canAdd={isMoving}
        editCandidateOnly={isMoving}
        maxColors={CONTROLLER_PREVIEW_MAX_COLORS}
        minimumColors={fewest}
        onSelect={select}
        onRemove={remove}
        onAdd={add}
        onHsvChange={followFinger}
        onCommit={commit}
        onWheelGestureChange={onWheelGestureChange}
      />
    </>
  )
}
