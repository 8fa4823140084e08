/*
 * Draws one card with a row per unit of the recipe and marks the row at the editor's `unitIndex`.
 * It holds no recipe state of its own: pressing a row calls `select`, the tools under the chosen
 * row call the editor, and the changed recipe comes back through `editor` as new props. Adding is
 * left to the caller through `onAdd`. One shared `progress` value drives the previews of all rows,
 * so they run in step.
 */
import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { CaretUpIcon } from 'phosphor-react-native/src/icons/CaretUp'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useKeptFocus } from '../../../platform/views/kept-focus'
import { darkColors, Pressable, radii, Text, withFacts } from '../../../ui'
import { EffectPreview } from '../effect-preview'
import { DiyCard, Tool } from './diy-card'
import { variantKey } from './effect-names'
import type { DiyCardInputs } from './light-diy-editor-panel'
import { canAddUnit } from './recipe-edits'

/** The effects that take turns. */
export function UnitCard({ editor, progress, onAdd }: DiyCardInputs & { onAdd: () => void }) {
  const { recipe, mode, readOnly, unitIndex, select } = editor
  const t = useTx()
  const keptFocus = useKeptFocus()
  const { units } = recipe
  // Serves two checks: the lowest unit can't move down, and with a single unit `last` is 0, which
  // also disables removing. A recipe thus keeps at least one unit here.
  const last = units.length - 1

  return (
    <DiyCard
      title={t('light.diy.unitCount', { count: units.length })}
      tools={
        <Tool
          icon={PlusIcon}
          label={t('light.diy.addUnit')}
          disabled={readOnly || !canAddUnit(mode, recipe)}
          onPress={onAdd}
        />
      }
    >
      <View {...keptFocus} style={styles.units}>
        {units.map((unit, index) => {
          // Exactly one row matches while there are units, since the editor limits `unitIndex` to
          // the length of the list. The move and remove tools depend on this: they act on the
          // editor's chosen unit, not on the row they are drawn in.
          const isChosen = index === unitIndex
          const variant = t(variantKey(unit))
          const meta = t('light.diy.unitMeta', {
            colors: unit.colors.length,
            count: unit.colors.length,
            speed: unit.speed,
          })
          // After a move the row at the new place takes over the highlight and the tools, because
          // `moveChosenUnit` also moves the selection. With units A, B, C and B chosen, moving up
          // gives B, A, C and the choice goes from 1 to 0.
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a unit is its place in the loop
            <View key={index} style={[styles.unit, isChosen && styles.chosen]}>
              <Pressable
                role="button"
                aria-label={withFacts(t('light.diy.selectUnit', { index: index + 1 }), variant, meta)}
                aria-selected={isChosen}
                onPress={() => select(index)}
                style={styles.line}
              >
                <EffectPreview unit={unit} progress={progress} />
                <View style={styles.texts}>
                  <Text isStrong color="text">{`${index + 1}. ${variant}`}</Text>
                  <Text kind="detail">{meta}</Text>
                </View>
                {!isChosen && <CaretRightIcon size={16} color={darkColors.muted} />}
              </Pressable>
              {isChosen && (
                <View style={styles.tools}>
                  <Tool
                    icon={CaretUpIcon}
                    label={t('light.diy.moveUnitUp')}
                    disabled={readOnly || index === 0}
                    onPress={() => editor.moveChosenUnit(index - 1)}
                  />
                  <Tool
                    icon={CaretDownIcon}
                    label={t('light.diy.moveUnitDown')}
                    disabled={readOnly || index === last}
                    onPress={() => editor.moveChosenUnit(index + 1)}
                  />
                  <Tool
                    icon={TrashIcon}
                    label={t('light.diy.removeUnit')}
                    disabled={readOnly || last === 0}
                    onPress={editor.removeChosenUnit}
                  />
                </View>
              )}
            </View>
          )
        })}
      </View>
    </DiyCard>
  )
}

/**
 * The negative `outlineOffset` of `line` draws the outline 3 inside the row's edge rather than
 * around it.
 */
const styles = StyleSheet.create({
  units: { gap: 10 },
  unit: { borderRadius: radii.md, backgroundColor: darkColors.cardSecondary },
  chosen: { backgroundColor: darkColors.amberSoft },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    padding: 10,
    outlineOffset: -3,
  },
  texts: { flex: 1 },
  tools: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    gap: 24,
    paddingHorizontal: 14,
    paddingBottom: 12,
  },
})
