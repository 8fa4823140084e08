// The app doesn't use this yet.

import { useTx } from '../i18n'
import { Slider } from '../platform/views/slider'
import { darkColors } from './theme'

type BrightnessSliderProps = { value: number; onChange: (percent: number) => void }

/**
 * Holds no state: the caller passes the percentage and gets changes through onChange. A value of
 * 42 reads "42%", and the slider stops at 1, so it can't reach 0.
 */
export function BrightnessSlider({ value, onChange }: BrightnessSliderProps) {
  const t = useTx()
  return (
    <Slider
      label={t('schedule.brightness')}
      value={value}
      valueText={`${value}%`}
      increaseLabel={t('common.increase')}
      decreaseLabel={t('common.decrease')}
      minimumValue={1}
      maximumValue={100}
      step={1}
      onValueChange={onChange}
      colors={colors}
    />
  )
}

/**
 * Kept outside the component, so every render passes the same object.
 */
const colors = { filled: darkColors.amberBright, rest: darkColors.ink760, thumb: darkColors.textWarm }
