/*
 * Lets the user choose how a controller's lamps shine: white or colours, and for colours whether
 * they stay or change. The owner keeps mode, effect and speed, and each choice goes back through a
 * callback. The effect decides what else is offered: a moving one brings the speed slider and lets
 * the colour card add colours.
 */
import { CONTROLLER_PREVIEW_MAX_COLORS } from '../../../domain'
import { useTx } from '../../../i18n'
import type { MultiChannelLamp } from '../../../state/lamps'
import { Segments } from '../../../ui'
import { SliderCard } from '../slider-card'
import { ColorCard, type ColorCardProps } from './color-card'

type LampModeTabsProps = {
  value: MultiChannelLamp['colorMode']
  /**
   * Without white its tab stays in sight but can't be chosen.
   */
  hasWhite?: boolean
  disabled?: boolean
  onChange: (mode: MultiChannelLamp['colorMode']) => void
}

/** A controller's lamp shows either white or colours. */
export function LampModeTabs({ value, hasWhite = true, disabled = false, onChange }: LampModeTabsProps) {
  const t = useTx()
  return (
    <Segments
      options={[
        { value: 'cct', label: t('mcl.cctMode'), disabled: disabled || !hasWhite },
        { value: 'rgb', label: t('mcl.rgbMode'), disabled },
      ]}
      value={value}
      onChange={onChange}
    />
  )
}

type LampEffect = MultiChannelLamp['rgbEffect']

/**
 * The omitted props, but for `borderless`, are set below. `card` is spread after them, so one let
 * through here would override them.
 */
type LampColorControlsProps = Omit<
  ColorCardProps,
  'canAdd' | 'editCandidateOnly' | 'maxColors' | 'minimumColors' | 'borderless'
> & {
  effect: LampEffect
  /** Not every lamp can change its colour by itself. */
  hasEffects?: boolean
  speed: number
  onEffect: (effect: LampEffect) => void
  onSpeed: (speed: number) => void
}

/** The colours of a controller's lamps: one that stays, or several that change. */
export function LampColorControls(props: LampColorControlsProps) {
  const { effect, hasEffects = true, speed, onEffect, onSpeed, ...card } = props
  // Only read here, not taken out of `card`, so that the colour card gets it too.
  const { disabled = false } = card
  const t = useTx()
  const isMoving = effect !== 'static'
  return (
    <>
      {hasEffects && (
        <Segments
          options={(['static', 'cycle', 'pulse'] as const).map((value) => ({
            value,
            label: t(`mcl.rgbEffects.${value}`),
            disabled,
          }))}
          value={effect}
          onChange={onEffect}
        />
      )}
      {isMoving && (
        <SliderCard
          label={t('mcl.speed')}
          value={speed}
          minimum={1}
          suffix=""
          disabled={disabled}
          onChange={onSpeed}
        />
      )}
      <ColorCard
        canAdd={isMoving}
        editCandidateOnly={isMoving}
        maxColors={CONTROLLER_PREVIEW_MAX_COLORS}
        // One colour has nothing to change to.
        minimumColors={effect === 'cycle' ? 2 : 1}
        {...card}
      />
    </>
  )
}
