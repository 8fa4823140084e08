/*
 * Draws one numbered colour that can be tapped, dragged to another place or, in delete mode,
 * removed. `useChipDrag` supplies the gesture and the position, and `dropIndex` turns the drag
 * into a place in the sequence. The chip changes nothing itself: it reports through callbacks, and
 * the parent reorders or removes.
 */
import { XIcon } from 'phosphor-react-native/src/icons/X'
import { Animated, StyleSheet, View } from 'react-native'
import { GestureDetector } from 'react-native-gesture-handler'
import { useTx } from '../../../i18n'
import type { RecipeColor } from '../../../light-protocol'
import { darkColors, Pressable, Text } from '../../../ui'
import { previewColor } from '../effect-preview-cells'
import { Swatch } from '../swatch'
import { chip, dropIndex } from './color-sequence'
import { useChipDrag } from './use-chip-drag'

export type SortableColorChipProps = {
  color: RecipeColor
  index: number
  count: number
  /** Chips in one row. */
  columns: number
  selected: boolean
  disabled: boolean
  deleteMode: boolean
  /**
   * Hides the cross altogether, even in delete mode.
   */
  removeDisabled: boolean
  editLabel: string
  deleteLabel: string
  onPress: () => void
  onRemove: () => void
  /**
   * Gets the new index, which is never the present one.
   */
  onMove: (to: number) => void
  onGestureActiveChange?: (isActive: boolean) => void
}

/** One colour of a sequence: a tap edits it, a long press lifts it to another place. */
export function SortableColorChip(props: SortableColorChipProps) {
  const { color, index, count, columns, selected, disabled, deleteMode, removeDisabled } = props
  const t = useTx()
  // Dragging is off in delete mode, so that a touch there can't move the chip. `wasDragged` is
  // asked on each press, because letting go after a drag must not count as a tap that opens the
  // colour.
  const { gesture, position, isLifted, wasDragged } = useChipDrag(disabled || deleteMode, {
    onDrop(drag) {
      // The place follows from the distance dragged and the number of columns. A chip dropped
      // where it came from reports nothing, so no empty edit is made.
      const to = dropIndex(index, drag, { columns, count })
      if (to !== index) props.onMove(to)
    },
    onActiveChange: props.onGestureActiveChange,
  })

  // The scale comes after the translation, so the lifted chip grows by 6% but still moves exactly
  // as far as `position` says.
  return (
    <GestureDetector gesture={gesture} touchAction="pan-y">
      <Animated.View
        style={[
          styles.chip,
          isLifted && styles.lifted,
          { transform: [...position.getTranslateTransform(), { scale: isLifted ? 1.06 : 1 }] },
        ]}
      >
        <Swatch
          color={previewColor(color)}
          aria-label={props.editLabel}
          isChosen={selected}
          disabled={disabled}
          diameter={46}
          onPress={() => !wasDragged() && props.onPress()}
          // For those who can't drag.
          accessibilityActions={[
            { name: 'moveUp', label: t('light.diy.moveColorUp') },
            { name: 'moveDown', label: t('light.diy.moveColorDown') },
          ]}
          onAccessibilityAction={({ nativeEvent: { actionName } }) => {
            // Any action but "moveUp" counts as down. Steps over either end are dropped: with five
            // colours, up from 0 gives -1 and down from 4 gives 5, and neither is reported.
            const to = index + (actionName === 'moveUp' ? -1 : 1)
            if (!disabled && to >= 0 && to < count) props.onMove(to)
          }}
        />
        <Text kind="detail" aria-hidden maxFontSizeMultiplier={1.3} style={styles.centered}>
          {index + 1}
        </Text>
        {deleteMode && !removeDisabled && (
          <Pressable
            role="button"
            aria-label={props.deleteLabel}
            disabled={disabled}
            hitSlop={{ top: 10, left: 10, bottom: 10, right: 4 }}
            onPress={props.onRemove}
            style={styles.remove}
          >
            <View style={styles.cross}>
              <XIcon size={10} weight="bold" color={darkColors.ink950} />
            </View>
          </Pressable>
        )}
      </Animated.View>
    </GestureDetector>
  )
}

/**
 * `lifted` raises the chip above its neighbours while it passes over them. The cross of 18 with a
 * padding of 2 is 22 wide; its `hitSlop` makes that 36 wide and 42 high, with less on the right,
 * towards the next chip.
 */
const styles = StyleSheet.create({
  chip: { width: chip.width, minHeight: chip.height, alignItems: 'center' },
  lifted: { zIndex: 1 },
  centered: { textAlign: 'center' },
  remove: { position: 'absolute', top: -2, right: -2, padding: 2 },
  cross: {
    width: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: darkColors.textWarm,
  },
})
