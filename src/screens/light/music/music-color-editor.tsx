/*
 * Lets the user arrange a palette of music colours and mix the chosen one. The palette itself
 * belongs to the parent: an edit builds a new view from the current one, goes out through onChange
 * as a partial config, and shows here once the parent passes it back in. Just two things are kept
 * here, the chosen place and where the wheel was left, and the second must be dropped whenever the
 * colour changes by other means than the wheel.
 */
import { ArrowLeftIcon } from 'phosphor-react-native/src/icons/ArrowLeft'
import { ArrowRightIcon } from 'phosphor-react-native/src/icons/ArrowRight'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, GlassCard, IconButton, Pressable, radii, Text } from '../../../ui'
import {
  atFullValue,
  type HsvColor,
  hsvToRgb,
  LightColorPicker,
  PercentSlider,
  type RgbColor,
  rgbToHsv,
  Swatch,
} from '../../light-controls'
import type { LightMusicConfig } from '../music-config'
import { lightColorCss } from '../segment-colors'
import {
  chosenColor,
  maxMusicColors,
  type PaletteView,
  paletteChange,
  paletteView,
  whiteOfPercent,
  whitePercent,
  withAnotherColor,
  withChosenColorChanged,
  withChosenColorMoved,
  withoutChosenColor,
} from './music-palette'

type MusicColorEditorProps = {
  config: LightMusicConfig
  /**
   * Without canEdit nothing here can be used. isBusy blocks the same controls except the white
   * slider.
   */
  canEdit: boolean
  isBusy: boolean
  /**
   * Gets the changed settings alone, which the parent has to merge into its config.
   */
  onChange: (change: Partial<LightMusicConfig>) => void
  onGestureActiveChange: (isActive: boolean) => void
}

/** The user's own colours for the music, and the chosen one's making. */
export function MusicColorEditor(props: MusicColorEditorProps) {
  const { config, canEdit, isBusy, onChange, onGestureActiveChange } = props
  const t = useTx()
  const [chosenIndex, setChosenIndex] = useState(0)
  // Where the finger left the wheel: a colour alone doesn't tell the hue of grey.
  const [wheel, setWheel] = useState<HsvColor | null>(null)
  const disabled = !canEdit || isBusy
  // Derived anew on each render. What follows reads the index from this view and not from
  // chosenIndex, so the marked swatch, the tools and the edits mean the same place.
  const view = paletteView(config, chosenIndex)
  const { colors, index } = view
  const chosen = chosenColor(view)

  // The wheel's position goes before the chosen colour's own in the picker. If it were kept, the
  // picker would still show the hue of the colour chosen before.
  function choose(place: number) {
    setChosenIndex(place)
    setWheel(null)
  }
  const change = (next: PaletteView) => onChange(paletteChange(next))
  /** Another colour is chosen then, perhaps in the same place. */
  function rearrange(next: PaletteView) {
    // The place comes from the new view, so the choice goes along with a colour that was moved.
    choose(next.index)
    change(next)
  }
  // Names red, green and blue alone, so no white is passed along from the picker. The slider below
  // does the reverse and names just white.
  const changeColor = ({ red, green, blue }: RgbColor) =>
    change(withChosenColorChanged(view, { red, green, blue }))
  // A preset or an applied colour doesn't come from the wheel. Its old position is dropped first,
  // so that the picker computes one from the new colour.
  const chooseColor = (color: RgbColor) => {
    setWheel(null)
    changeColor(color)
  }

  // While a finger moves on the wheel, only the local position changes; the colour goes out once,
  // when the gesture completes. The position is kept after that. Both steps use atFullValue, so
  // what is shown and what is sent agree. The tools stop at the ends of the palette, and a last
  // remaining colour can't be removed.
  return (
    <GlassCard flat style={styles.card}>
      <View role="radiogroup" aria-label={t('light.music.colorEditorA11y')} style={styles.swatches}>
        {colors.map((color, place) => (
          <Swatch
            // biome-ignore lint/suspicious/noArrayIndexKey: a colour is its place in the palette
            key={place}
            color={lightColorCss(color)}
            diameter={swatchSize}
            aria-label={t('light.music.paletteColor', { index: place + 1 })}
            isChosen={place === index}
            disabled={disabled}
            onPress={() => choose(place)}
          />
        ))}
        {colors.length < maxMusicColors && (
          <Pressable
            role="button"
            aria-label={t('light.music.addColor')}
            disabled={disabled}
            hitSlop={4}
            onPress={() => rearrange(withAnotherColor(view))}
            style={[styles.add, disabled && styles.disabled]}
          >
            <PlusIcon size={20} color={darkColors.amberText} />
          </Pressable>
        )}
      </View>
      <View style={styles.tools}>
        <Tool
          icon={ArrowLeftIcon}
          label={t('light.music.moveColorLeft')}
          disabled={disabled || index === 0}
          onPress={() => rearrange(withChosenColorMoved(view, -1))}
        />
        <Text style={styles.figures}>{t('light.music.paletteCount', { count: colors.length })}</Text>
        <Tool
          icon={ArrowRightIcon}
          label={t('light.music.moveColorRight')}
          disabled={disabled || index === colors.length - 1}
          onPress={() => rearrange(withChosenColorMoved(view, 1))}
        />
        <Tool
          icon={TrashIcon}
          label={t('light.music.removeColor')}
          disabled={disabled || colors.length === 1}
          onPress={() => rearrange(withoutChosenColor(view))}
        />
      </View>
      <LightColorPicker
        selected={chosen}
        hsv={wheel ?? rgbToHsv(chosen)}
        disabled={disabled}
        onHsvChange={(color) => setWheel(atFullValue(color))}
        onHsvComplete={(color) => changeColor(hsvToRgb(atFullValue(color)))}
        onGestureActiveChange={onGestureActiveChange}
        onPreset={chooseColor}
        onApplyColor={chooseColor}
      />
      {/* A finger may still be on it while its last value is on the way. */}
      <PercentSlider
        label={t('light.music.white')}
        value={whitePercent(chosen)}
        disabled={!canEdit}
        onChange={(percent) => change(withChosenColorChanged(view, { white: whiteOfPercent(percent) }))}
      />
    </GlassCard>
  )
}

/**
 * The type of one icon serves for the others, which come from the same library.
 */
type ToolProps = { icon: typeof TrashIcon; label: string; disabled: boolean; onPress: () => void }

const Tool = ({ icon, label, disabled, onPress }: ToolProps) => (
  <IconButton
    icon={icon}
    variant="plain"
    size={20}
    aria-label={label}
    disabled={disabled}
    onPress={onPress}
    style={disabled && styles.disabled}
  />
)

/**
 * Also sets the size of the add button: 48 - 8 gives 40, and its margin of 4 on either side fills
 * the 48 again. Its hitSlop of 4 makes that margin answer to touch, so a change here has to keep
 * the three in step.
 */
const swatchSize = 48

const styles = StyleSheet.create({
  card: { gap: 14, padding: 14 },
  // The first swatch stands in line with the texts, its ring outside.
  swatches: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, marginHorizontal: -4 },
  // As large as the colours, which have room for a ring around them.
  add: {
    width: swatchSize - 8,
    height: swatchSize - 8,
    margin: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  tools: { flexDirection: 'row', alignItems: 'center', marginLeft: -11, marginRight: -11 },
  figures: { fontVariant: ['tabular-nums'] },
  disabled: { opacity: 0.42 },
})
