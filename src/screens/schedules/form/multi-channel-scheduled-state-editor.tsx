/*
 * Edits the brightness and the white temperature or colours that a schedule sets on a controller's
 * lamps. The value belongs to the parent: every change builds a new state and hands it to
 * onChange. Local state holds just what the value can't, namely the mode that was left, the last
 * palette, the chosen position and the wheel during a drag.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { lampColorFromHex, lampColorFromRgb, rgbFromLampColor } from '../../../state/lamps'
import { Segments } from '../../../ui'
import { ColorCard, rgbToHsv, SliderCard, TemperatureCard } from '../../light-controls'
import type { LampState } from '../editor/contract'
import {
  chosenColor,
  chosenPosition,
  inLampMode,
  type RgbLampState,
  withColorAdded,
  withColorChanged,
  withColorRemoved,
  withRgbEffect,
} from './lamp-state-changes'

export type MultiChannelScheduledStateEditorProps = {
  type: 'tw' | 'rgbtw'
  value: LampState
  onChange: (state: LampState) => void
  onControlGestureChange?: (isActive: boolean) => void
}

/** How a controller's lamps look when the schedule switches them on. */
export function MultiChannelScheduledStateEditor(props: MultiChannelScheduledStateEditorProps) {
  const { type, value, onChange, onControlGestureChange } = props
  const t = useTx()
  // Whoever tries the other mode and comes back finds everything as it was.
  const [otherMode, setOtherMode] = useState<LampState | null>(null)

  function show(mode: 'cct' | 'rgb') {
    const changed = inLampMode(value, mode)
    // inLampMode gives back the same object when the mode is unchanged. Without this check,
    // pressing the current segment would store the current mode as the other one and overwrite
    // what was remembered.
    if (changed === value) return
    setOtherMode(value)
    // The setter above doesn't change otherMode within this call, so this is still the mode left
    // earlier. Brightness is shared: from 3000 K at 40, over to colours, up to 60 and back gives
    // 3000 K at 60.
    onChange(otherMode ? { ...otherMode, brightness: value.brightness } : changed)
  }

  return (
    <View style={styles.editor}>
      <SliderCard
        label={t('schedule.brightness')}
        minimum={1}
        value={value.brightness}
        onChange={(level) => onChange({ ...value, brightness: Math.max(1, Math.round(level)) })}
      />
      {type === 'rgbtw' && (
        <Segments
          aria-label={t('schedule.lightMode')}
          options={[
            { value: 'cct', label: t('mcl.cctMode') },
            { value: 'rgb', label: t('mcl.rgbMode') },
          ]}
          value={value.mode === 'rgbtw-rgb' ? 'rgb' : 'cct'}
          onChange={show}
        />
      )}
      {value.mode === 'rgbtw-rgb' ? (
        <RgbEditor value={value} onChange={onChange} onGestureChange={onControlGestureChange} />
      ) : (
        <TemperatureCard
          value={value.temperature}
          onChange={(kelvin) => onChange({ ...value, temperature: Math.round(kelvin) })}
        />
      )}
    </View>
  )
}

type RgbEditorProps = {
  /**
   * Narrower than LampState, so colours, effect and speed can be used without checking the mode.
   */
  value: RgbLampState
  onChange: (state: RgbLampState) => void
  onGestureChange?: (isActive: boolean) => void
}

function RgbEditor({ value, onChange, onGestureChange }: RgbEditorProps) {
  const t = useTx()
  // May point past the end after the list gets shorter. It is limited on use by chosenPosition and
  // chosenColor, not corrected here.
  const [index, setIndex] = useState(0)
  const [palette, setPalette] = useState(value.colors)
  const hex = chosenColor(value, index)
  // The wheel has its own hue and saturation, so a drag can move it without changing the state.
  // The hex beside it tells which colour it was set from.
  const [wheel, setWheel] = useState({ hex, hsv: hsvOf(hex) })
  // Follows the chosen colour when it changes, by selection, commit or from outside. During a drag
  // the hex stays the same, so the wheel isn't reset.
  if (wheel.hex !== hex) setWheel({ hex, hsv: hsvOf(hex) })
  const isMoving = value.effect !== 'static'

  return (
    <>
      <Segments
        aria-label={t('schedule.rgbEffect')}
        options={(['static', 'cycle', 'pulse'] as const).map((effect) => ({
          value: effect,
          label: t(`mcl.rgbEffects.${effect}`),
        }))}
        value={value.effect}
        onChange={(effect) => {
          // A static effect cuts the list to one colour, so the full palette is remembered first.
          // A single colour must not replace it, or moving effects could no longer bring it back.
          if (value.colors.length > 1) setPalette(value.colors)
          onChange(withRgbEffect(value, effect, index, palette))
        }}
      />
      {isMoving && (
        <SliderCard
          label={t('mcl.speed')}
          minimum={1}
          value={value.speed}
          onChange={(speed) => onChange({ ...value, speed: Math.round(speed) })}
        />
      )}
      <ColorCard
        colors={value.colors.map(lampColorFromHex)}
        selectedIndex={chosenPosition(value, index)}
        hsv={wheel.hsv}
        canAdd={isMoving}
        onSelect={setIndex}
        onRemove={(removed) => {
          onChange(withColorRemoved(value, removed))
          // Chooses the neighbour before the removed colour: removing position 2 selects 1, and
          // removing 0 stays at 0.
          setIndex(Math.max(0, removed - 1))
        }}
        onAdd={(color) => {
          // Without a colour the second argument is undefined, and withColorAdded falls back to
          // white.
          onChange(withColorAdded(value, color && lampColorFromRgb(color).hex))
          // The value is still the old list here, so its length is the position of the colour just
          // added: with two colours the new one is at 2.
          setIndex(value.colors.length)
        }}
        onHsvChange={(hsv) => setWheel({ hex, hsv })}
        onCommit={(color) => onChange(withColorChanged(value, index, lampColorFromRgb(color).hex))}
        onWheelGestureChange={(isActive) => onGestureChange?.(isActive)}
      />
    </>
  )
}

const hsvOf = (hex: string) => rgbToHsv(rgbFromLampColor({ hex }))

const styles = StyleSheet.create({
  editor: { gap: 12 },
})
