/*
 * Shows the colours of one unit as chips that can be added, edited, removed, reordered or replaced
 * by a palette. The recipe and the selection belong to `editor`: each change goes through
 * `editUnit`, and where the selection has to follow, `select` is called only if the edit was
 * accepted. The card itself keeps just the delete mode, the measured width, which sheet is open
 * and the colour shown in it.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { SwatchesIcon } from 'phosphor-react-native/src/icons/Swatches'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { startTransition, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { RecipeColor } from '../../../light-protocol'
import { useHeldPage } from '../../../platform/views/held-page'
import { useKeptFocus } from '../../../platform/views/kept-focus'
import { movedByKeys } from '../../../platform/views/screen-reader-controls'
import { Text } from '../../../ui'
import type { HsvColor } from '../colors'
import { chip, chipColumns, colorFromHsv, hsvOfColor, maxUnitColors, nextColor } from './color-sequence'
import { ColorSheet } from './color-sheet'
import { DiyCard, Tool } from './diy-card'
import { PaletteSheet } from './palette-sheet'
import { hasSingleColor, moved } from './recipe-edits'
import { SortableColorChip } from './sortable-color-chip'
import type { DiyEditor } from './use-diy-recipe'

type ColorCardProps = { editor: DiyEditor; onGestureActiveChange?: (isActive: boolean) => void }

/** The colours that the chosen unit runs through. */
export function ColorCard({ editor, onGestureActiveChange }: ColorCardProps) {
  const { recipe, readOnly, unitIndex, colorIndex, editUnit, select } = editor
  const t = useTx()
  const [isDeleting, setIsDeleting] = useState(false)
  // Until the grid is measured the width is 0, for which `chipColumns` gives one column.
  const [gridWidth, setGridWidth] = useState(0)
  // One field for both sheets, so that they can't be open together.
  const [sheet, setSheet] = useState<'color' | 'palettes' | null>(null)
  // Kept apart from the recipe, so the sheet can show a colour that hasn't been written there. A
  // colour of another source opens as white and isn't changed by opening it.
  const [sheetColor, setSheetColor] = useState<HsvColor>({ hue: 0, saturation: 1, value: 1 })
  const page = useHeldPage()
  const keptFocus = useKeptFocus()
  const unit = recipe.units[unitIndex]
  // This has to stay below the hooks, which must run in the same order on each render.
  if (!unit) return null
  const { colors } = unit
  const count = colors.length

  function openColor(index: number, color: RecipeColor) {
    // `changeColor` writes to `colorIndex`, so the chip has to be selected before its sheet is
    // used.
    select(unitIndex, index)
    setSheetColor(hsvOfColor(color))
    setSheet('color')
  }

  function add() {
    setIsDeleting(false)
    const color = nextColor(count)
    // The new colour is appended, so its index is the old count: with three colours it is 3. The
    // limit of `maxUnitColors` is kept by the disabled button, not here.
    if (editUnit((before) => ({ colors: [...before.colors, color] }))) openColor(count, color)
  }

  function remove(index: number) {
    // A unit keeps at least one colour.
    if (count <= 1) return
    const isRemoved = editUnit((before) => ({ colors: before.colors.filter((_, other) => other !== index) }))
    // The colour that moved into the gap is selected, or the new last one: of three colours,
    // removing index 0 selects 0, and removing index 2 selects 1.
    if (isRemoved) select(unitIndex, Math.min(index, count - 2))
  }

  function move(from: number, to: number) {
    // The selection goes along with the moved colour to its new place.
    if (editUnit((before) => ({ colors: moved(before.colors, from, to) }))) select(unitIndex, to)
  }

  /** The finger's own control shows it already. */
  const followFinger = (color: HsvColor) => startTransition(() => setSheetColor(color))

  function changeColor(color: HsvColor, isPassing = false) {
    // While a change is passing, the sheet's colour may lag behind as a transition; a final one is
    // shown without that delay. The recipe is edited in both cases, and `editUnit` is told which
    // it is.
    if (isPassing) followFinger(color)
    else setSheetColor(color)
    const changed = colorFromHsv(color)
    editUnit(
      (before) => ({ colors: before.colors.map((other, index) => (index === colorIndex ? changed : other)) }),
      { isPassing },
    )
  }

  // The delete tool stays usable while deleting, even when one colour is left; otherwise nobody
  // could end that mode there. Adding is also barred for a unit that takes a single colour.
  return (
    <DiyCard
      title={`${t('light.diy.colorSequence')} · ${count}/${maxUnitColors}`}
      tools={
        <>
          <Tool
            icon={isDeleting ? CheckIcon : TrashIcon}
            label={
              isDeleting
                ? t('light.diy.finishDeleting')
                : `${t('light.diy.colorSequence')} · ${t('common.delete')}`
            }
            isOn={isDeleting}
            disabled={readOnly || (!isDeleting && count === 1)}
            onPress={() => setIsDeleting(!isDeleting)}
          />
          <Tool
            icon={PlusIcon}
            label={t('light.diy.addColor')}
            disabled={readOnly || count >= maxUnitColors || hasSingleColor(unit)}
            onPress={add}
          />
          <Tool
            icon={SwatchesIcon}
            label={t('light.diy.recommendedColors')}
            disabled={readOnly}
            onPress={() => setSheet('palettes')}
          />
        </>
      }
    >
      <Text kind="detail">{t('light.diy.colorSequenceHint')}</Text>
      <View
        ref={page.ref}
        {...(!readOnly && movedByKeys(move))}
        {...keptFocus}
        role="radiogroup"
        aria-label={t('light.diy.colorSequence')}
        onLayout={(event) => setGridWidth(event.nativeEvent.layout.width)}
        style={styles.grid}
      >
        {colors.map((color, index) => (
          <SortableColorChip
            // biome-ignore lint/suspicious/noArrayIndexKey: a colour is its place in the sequence
            key={index}
            color={color}
            index={index}
            count={count}
            columns={chipColumns(gridWidth)}
            selected={index === colorIndex}
            disabled={readOnly}
            deleteMode={isDeleting}
            removeDisabled={count === 1}
            editLabel={t('light.diy.editColor', { index: index + 1 })}
            deleteLabel={`${t('light.diy.deleteColor')} ${index + 1}`}
            onPress={() => openColor(index, color)}
            onRemove={() => remove(index)}
            onMove={(to) => move(index, to)}
            onGestureActiveChange={(isActive) => {
              // The page and the caller both hear when a chip's gesture starts and ends.
              page.hold(isActive)
              onGestureActiveChange?.(isActive)
            }}
          />
        ))}
      </View>
      <PaletteSheet
        visible={sheet === 'palettes'}
        onClose={() => setSheet(null)}
        onChoose={(scheme) => {
          // A unit with a single colour takes only the first of the palette; others take up to
          // `maxUnitColors`.
          const chosen = hasSingleColor(unit) ? scheme.slice(0, 1) : scheme.slice(0, maxUnitColors)
          if (editUnit(() => ({ colors: chosen }))) select(unitIndex)
          // The sheet closes even if the edit was refused.
          setSheet(null)
        }}
      />
      <ColorSheet
        visible={sheet === 'color'}
        title={t('light.diy.editColor', { index: colorIndex + 1 })}
        color={sheetColor}
        disabled={readOnly}
        onPreview={followFinger}
        onChange={changeColor}
        onClose={() => setSheet(null)}
      />
    </DiyCard>
  )
}

const styles = StyleSheet.create({
  // The first swatch stands below the title, its ring outside.
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: chip.gap, marginHorizontal: -4 },
})
