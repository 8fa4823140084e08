/*
 * Offers three ways to a colour: preset swatches, a wheel, and a sheet with a slider for each
 * channel. Presets and wheel report straight to the caller, who owns the chosen colour and passes
 * it back in. The sheet works on a draft of its own instead: opening it copies the chosen colour,
 * the sliders change only the copy, and the caller hears of it when the button is pressed. The
 * draft also decides whether the sheet is open, so setting it to null closes the sheet and drops
 * the changes.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { BottomSheet, darkColors, Pressable, PrimaryButton, radii, Text, withFacts } from '../../ui'
import { ColorWheel } from './color-wheel'
import { type HsvColor, isSameRgb, LIGHT_COLOR_PRESETS, type RgbColor, rgbToHex } from './colors'
import { PercentSlider } from './percent-slider'
import { Swatch } from './swatch'

export type LightColorPickerProps = {
  /** The chosen colour, and where it lies on the wheel. Null marks nothing. */
  selected: RgbColor | null
  hsv: HsvColor | null
  disabled?: boolean
  /**
   * Width of the wheel, 252 unless given.
   */
  diameter?: number
  showPresets?: boolean
  /** What is to be coloured has the chosen colour already: its preset is marked. */
  isApplied?: boolean
  /**
   * Affects only the row that shows the colour's numbers; the card around the picker is the
   * caller's.
   */
  borderless?: boolean
  onHsvChange: (color: HsvColor) => void
  onHsvComplete: (color: HsvColor) => void
  onGestureActiveChange?: (isActive: boolean) => void
  /**
   * Called at once when a swatch is pressed, without passing through the draft.
   */
  onPreset: (color: RgbColor) => void
  onApplyColor: (color: RgbColor) => void
}

/** A colour by preset, by finger or by numbers. */
export function LightColorPicker(props: LightColorPickerProps) {
  const { selected, hsv, disabled = false, diameter = 252, showPresets = true, borderless = false } = props
  const { isApplied = true, onPreset, onApplyColor } = props
  const t = useTx()
  // Kept apart from `selected`, so that closing the sheet without applying leaves the chosen
  // colour untouched.
  const [draft, setDraft] = useState<RgbColor | null>(null)

  // While `isApplied` is false the presets are given null and none is marked, though the wheel and
  // the numbers still show the chosen colour. The press on the numbers starts the draft at that
  // colour, or at white where there is none.
  return (
    <View style={styles.picker}>
      {showPresets && (
        <Presets chosenId={presetOf(isApplied ? selected : null)?.id} disabled={disabled} onPick={onPreset} />
      )}
      <View style={styles.wheel}>
        <ColorWheel
          source={require('../../assets/images/light-color-wheel.png')}
          value={hsv}
          diameter={diameter}
          disabled={disabled}
          onChange={props.onHsvChange}
          onComplete={props.onHsvComplete}
          onGestureActiveChange={props.onGestureActiveChange}
        />
      </View>
      <Pressable
        role="button"
        aria-label={withFacts(t('light.editColorValues'), selected && channelsText(selected))}
        disabled={disabled}
        onPress={() => setDraft(selected ?? white)}
        style={[styles.values, borderless && styles.borderless]}
      >
        {selected ? (
          <ColorNumbers color={selected} hasHex />
        ) : (
          <Text kind="name" style={styles.valueTexts}>
            {t('light.setColorByValue')}
          </Text>
        )}
        <CaretRightIcon size={16} color={darkColors.muted} style={disabled && styles.disabled} />
      </Pressable>
      <ValueSheet
        draft={draft}
        disabled={disabled}
        onChange={setDraft}
        onClose={() => setDraft(null)}
        onApply={(color) => {
          // The caller gets the colour first, then the sheet closes. Nothing is awaited, so the
          // sheet closes without knowing whether the light took it.
          onApplyColor(color)
          setDraft(null)
        }}
      />
    </View>
  )
}

const white: RgbColor = { red: 255, green: 255, blue: 255 }

/**
 * Gives undefined for null and for a colour that is no preset. The swatches compare their ids with
 * that, and so none is marked.
 */
const presetOf = (shown: RgbColor | null) =>
  LIGHT_COLOR_PRESETS.find(({ color }) => shown && isSameRgb(color, shown))

type PresetsProps = { chosenId: string | undefined; disabled: boolean; onPick: (color: RgbColor) => void }

function Presets({ chosenId, disabled, onPick }: PresetsProps) {
  const t = useTx()
  return (
    <View role="radiogroup" style={styles.presets}>
      {LIGHT_COLOR_PRESETS.map(({ id, color }) => (
        <Swatch
          key={id}
          color={rgbToHex(color)}
          aria-label={t('light.presetColorA11y', { name: t(`light.presets.${id}`) })}
          isChosen={id === chosenId}
          disabled={disabled}
          onPress={() => onPick(color)}
        />
      ))}
    </View>
  )
}

/**
 * Serves as visible text and as part of the spoken label of the row: an orange reads "R 255 · G
 * 128 · B 0".
 */
const channelsText = ({ red, green, blue }: RgbColor) => `R ${red} · G ${green} · B ${blue}`

/**
 * Returns a fragment, not a box: sample and texts become direct children of the caller's row,
 * which has to lay them out side by side and set the gap.
 */
const ColorNumbers = ({ color, hasHex = false }: { color: RgbColor; hasHex?: boolean }) => {
  const hex = rgbToHex(color)
  return (
    <>
      <View style={[styles.sample, { backgroundColor: hex }]} />
      <View style={styles.valueTexts}>
        {hasHex && <Text kind="name">{hex}</Text>}
        <Text kind="detail" style={styles.figures}>
          {channelsText(color)}
        </Text>
      </View>
    </>
  )
}

type ValueSheetProps = {
  /** The sheet is open while there is one. */
  draft: RgbColor | null
  disabled: boolean
  onChange: (draft: RgbColor) => void
  onClose: () => void
  onApply: (color: RgbColor) => void
}

/**
 * `disabled` locks only the button that applies. The sliders change nothing but the draft and stay
 * usable.
 */
function ValueSheet({ draft, disabled, onChange, onClose, onApply }: ValueSheetProps) {
  const t = useTx()
  // The sheet still shows it on its way out.
  const [shown, setShown] = useState(draft)
  // Setting state while rendering makes React render again at once, before the children. It ends
  // there, since `shown` then equals `draft`. When `draft` turns null the condition fails and the
  // last colour stays, so the sheet isn't emptied while it closes.
  if (draft && draft !== shown) setShown(draft)

  // Each slider copies the draft and replaces its one channel, rounded to a whole number: 127.6
  // becomes 128, and the other two stay as they were.
  return (
    <BottomSheet
      visible={draft !== null}
      scrollable
      title={t('light.setColorByValue')}
      subtitle={t('light.rgbRange')}
      onClose={onClose}
    >
      {shown && (
        <>
          <View style={styles.draft}>
            <ColorNumbers color={shown} />
          </View>
          {channels.map(({ channel, label, tint }) => (
            <PercentSlider
              key={channel}
              label={label}
              value={shown[channel]}
              maximum={255}
              suffix=""
              minimumTrackTintColor={tint}
              onChange={(value) => onChange({ ...shown, [channel]: Math.round(value) })}
            />
          ))}
          <PrimaryButton label={t('light.applyColor')} disabled={disabled} onPress={() => onApply(shown)} />
        </>
      )}
    </BottomSheet>
  )
}

/**
 * `as const` keeps the channel names as literal types, which lets `shown[channel]` and the copy
 * with a replaced channel type-check.
 */
const channels = [
  { channel: 'red', label: 'R', tint: '#E4665E' },
  { channel: 'green', label: 'G', tint: '#68C58A' },
  { channel: 'blue', label: 'B', tint: '#6199E8' },
] as const

/**
 * `borderless` makes the border transparent instead of removing it, so the row of numbers keeps
 * its size either way.
 */
const styles = StyleSheet.create({
  picker: { gap: 18 },
  // The swatches keep room for a ring around them.
  presets: { flexDirection: 'row', justifyContent: 'space-between', marginHorizontal: -4 },
  wheel: { alignItems: 'center' },
  values: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: darkColors.cardLine,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  borderless: { borderColor: 'transparent' },
  disabled: { opacity: 0.42 },
  draft: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  sample: { width: 32, height: 32, borderRadius: 16 },
  valueTexts: { flex: 1 },
  figures: { fontVariant: ['tabular-nums'] },
})
