/*
 * Lists a lamp's colours as swatches and puts a picker below them for changing or adding one.
 * Colours, selection and wheel position belong to the parent and change through callbacks; only
 * the wish to delete is kept here. That wish changes what a press on a swatch does, from selecting
 * to removing, and locks the picker for as long. Colours from the wheel pass through `atFullValue`
 * before they leave the card.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { MinusIcon } from 'phosphor-react-native/src/icons/Minus'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { type LampColor, MAX_EFFECT_COLORS, rgbFromLampColor } from '../../../state/lamps'
import { darkColors, GlassCard, Pressable, radii, SmallButton, Text } from '../../../ui'
import { atFullValue, type HsvColor, hsvToRgb, type RgbColor } from '../colors'
import { LightColorPicker } from '../light-color-picker'
import { Swatch } from '../swatch'

export type ColorCardProps = {
  /** At least one. */
  colors: readonly LampColor[]
  /**
   * May lie past the end for a moment, for example after a removal; the picker then shows the last
   * colour.
   */
  selectedIndex: number
  /** Where the wheel stands. */
  hsv: HsvColor
  /**
   * Locks the swatches, the adding and deleting, and the picker together.
   */
  disabled?: boolean
  /** Colours can be added, and taken away again. */
  canAdd: boolean
  /** The wheel shows the next colour to add, not the chosen one. */
  editCandidateOnly?: boolean
  /**
   * The plus button disappears once this many colours are there. The count in the header is shown
   * against it.
   */
  maxColors?: number
  /**
   * Deleting stops at this number. By default the last colour can't be taken away.
   */
  minimumColors?: number
  borderless?: boolean
  onSelect: (index: number) => void
  /**
   * Called at the first press on a swatch in delete mode, with no question asked in between.
   */
  onRemove: (index: number) => void
  /** Without a colour, one that fits is to be found. */
  onAdd: (color?: RgbColor) => void
  /**
   * Follows the wheel as it changes, whereas `onCommit` gets the finished colour, and as RGB.
   */
  onHsvChange: (color: HsvColor) => void
  onCommit: (color: RgbColor) => void
  /** A colour given by numbers, where that is another matter. */
  onNumbers?: (color: RgbColor) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/** The colours of a lamp's effect, above the picker that changes them. */
export function ColorCard(props: ColorCardProps) {
  const { colors, hsv, disabled = false, canAdd, editCandidateOnly = false, borderless = false } = props
  const { maxColors = MAX_EFFECT_COLORS, minimumColors = 1, onAdd, onCommit } = props
  const t = useTx()
  // With a minimum of 1, two colours allow one removal; after that this turns false and delete
  // mode ends by itself.
  const canDelete = canAdd && colors.length > minimumColors
  const [wantsToDelete, setWantsToDelete] = useState(false)
  // Setting state while rendering makes React render again at once, and the condition is false by
  // then, so it doesn't loop. Without this line the wish would outlast the last possible removal,
  // and delete mode would come back unasked as soon as a colour was added.
  if (wantsToDelete && !canDelete) setWantsToDelete(false)
  // Covers the render in which the wish is still set but deleting has just become impossible.
  const isDeleting = wantsToDelete && canDelete

  // An index of 4 among three colours gives the one at 2. An empty list gives index -1 and so no
  // colour, which the next line catches.
  const chosen = colors[Math.min(props.selectedIndex, colors.length - 1)]
  // What the picker marks as selected: the wheel's own colour while a candidate is being edited,
  // otherwise the stored colour of the lamp.
  const shown = editCandidateOnly || !chosen ? hsvToRgb(hsv) : rgbFromLampColor(chosen)

  return (
    <GlassCard flat style={[styles.card, borderless && styles.borderless]}>
      <View style={styles.header}>
        <Text kind="name">{t('mcl.palette')}</Text>
        <Text kind="label" style={styles.count}>{`${colors.length}/${maxColors}`}</Text>
        {canAdd && (
          <SmallButton
            label={t(isDeleting ? 'common.done' : 'common.delete')}
            icon={isDeleting ? CheckIcon : TrashIcon}
            aria-label={t(isDeleting ? 'mcl.finishDeletingColors' : 'mcl.deleteColors')}
            disabled={disabled || !canDelete}
            onPress={() => setWantsToDelete(!isDeleting)}
          />
        )}
      </View>
      <View style={styles.swatches}>
        {colors.map(({ hex }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a colour may stand there twice
          <View key={`${index}:${hex}`}>
            <Swatch
              color={hex}
              aria-label={
                isDeleting
                  ? `${t('mcl.removeColor')} ${index + 1}`
                  : t('mcl.paletteColor', { index: index + 1 })
              }
              isChosen={index === props.selectedIndex}
              disabled={disabled}
              onPress={() => (isDeleting ? props.onRemove(index) : props.onSelect(index))}
            />
            {isDeleting && (
              <View style={styles.badge}>
                <MinusIcon size={12} weight="bold" color={darkColors.ink950} />
              </View>
            )}
          </View>
        ))}
        {canAdd && !isDeleting && colors.length < maxColors && (
          <Pressable
            role="button"
            aria-label={t('mcl.addColor')}
            disabled={disabled}
            hitSlop={4}
            onPress={() => onAdd()}
            style={[styles.add, disabled && styles.disabled]}
          >
            <PlusIcon size={20} color={darkColors.amberText} />
          </Pressable>
        )}
      </View>
      <LightColorPicker
        selected={shown}
        hsv={hsv}
        disabled={disabled || isDeleting}
        borderless={borderless}
        onHsvChange={(color) => props.onHsvChange(atFullValue(color))}
        onHsvComplete={(color) => onCommit(hsvToRgb(atFullValue(color)))}
        onGestureActiveChange={props.onWheelGestureChange}
        onPreset={canAdd ? onAdd : onCommit}
        onApplyColor={props.onNumbers ?? onCommit}
      />
    </GlassCard>
  )
}

/**
 * `badge` lets touches through, so a press on the minus sign reaches the swatch beneath it. The
 * negative margin of `swatches` makes up for the margin of 4 around `add`, which keeps the row in
 * line with the header.
 */
const styles = StyleSheet.create({
  card: { gap: 14, padding: 14 },
  borderless: { borderWidth: 0 },
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 32 },
  count: { marginRight: 'auto', fontVariant: ['tabular-nums'] },
  swatches: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginHorizontal: -4 },
  badge: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    backgroundColor: darkColors.textWarm,
    pointerEvents: 'none',
  },
  // As large as the colours, which have room for a ring around them.
  add: {
    width: 42,
    height: 42,
    margin: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  disabled: { opacity: 0.42 },
})
