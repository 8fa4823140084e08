/*
 * Lets the user change one HSV colour with a picker and a brightness slider. It keeps no copy of
 * the colour: the controls show the `color` prop and report changes through `onPreview` and
 * `onChange`, so the parent has to feed the new value back for them to follow.
 */
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { BottomSheet } from '../../../ui'
import { type HsvColor, hsvToRgb, type RgbColor, rgbToHsv } from '../colors'
import { LightColorPicker } from '../light-color-picker'
import { PercentSlider } from '../percent-slider'

type ColorSheetProps = {
  visible: boolean
  title: string
  color: HsvColor
  disabled: boolean
  /** While a finger is on the wheel. */
  onPreview: (color: HsvColor) => void
  /**
   * The slider passes `isPassing` as true for its steps along the way and leaves it out for the
   * final value.
   */
  onChange: (color: HsvColor, isPassing?: boolean) => void
  onClose: () => void
}

export function ColorSheet(props: ColorSheetProps) {
  const { visible, title, color, disabled, onPreview, onChange, onClose } = props
  const t = useTx()
  // Held here because a drag on the wheel would otherwise also scroll the sheet under the finger.
  const [isWheelHeld, setIsWheelHeld] = useState(false)
  // Presets and applied colours arrive as RGB, so the chosen colour brings its own brightness and
  // replaces the one set on the slider.
  const choose = (chosen: RgbColor) => onChange(rgbToHsv(chosen))

  return (
    <BottomSheet
      visible={visible}
      scrollable
      scrollEnabled={!isWheelHeld}
      title={title}
      subtitle={t('light.diy.colorSheetHint')}
      onClose={onClose}
      contentStyle={styles.sheet}
    >
      <LightColorPicker
        selected={hsvToRgb(color)}
        hsv={color}
        disabled={disabled}
        diameter={228}
        onHsvChange={onPreview}
        onHsvComplete={onChange}
        onGestureActiveChange={setIsWheelHeld}
        onPreset={choose}
        onApplyColor={choose}
      />
      <PercentSlider
        label={t('light.brightness')}
        value={Math.round(color.value * 100)}
        disabled={disabled}
        onChange={(percent) => onChange({ ...color, value: percent / 100 }, true)}
        onComplete={(percent) => onChange({ ...color, value: percent / 100 })}
      />
    </BottomSheet>
  )
}

const styles = StyleSheet.create({ sheet: { paddingTop: 6 } })
