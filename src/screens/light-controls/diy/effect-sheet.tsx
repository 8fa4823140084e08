/*
 * Offers the effects that the mode allows, with a moving picture for each variant, and applies the
 * one that is tapped. The parent opens the sheet by giving a `purpose`, which decides whether the
 * tap changes the current unit or adds another. The outer component holds on to the last purpose,
 * and the inner one draws the list and makes the edit through the editor. Every tap on a variant
 * ends in `onClose`.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { BuiltInEffect } from '../../../light-protocol'
import { BottomSheet, darkColors, Pressable, radii, Text, useDrawnSoFar, useWindowSize } from '../../../ui'
import { EffectPreview } from '../effect-preview'
import { effectKey, variantKey } from './effect-names'
import type { DiyCardInputs } from './light-diy-editor-panel'
import { appendUnit, canAddUnit, diyEffects, unitForEffect } from './recipe-edits'

/**
 * "append" puts a new unit after the last one, "replace" changes the unit at `unitIndex`.
 */
export type EffectSheetPurpose = 'append' | 'replace'

type EffectSheetProps = DiyCardInputs & {
  /** The sheet is open while there is one. */
  purpose: EffectSheetPurpose | null
  onClose: () => void
}

export function EffectSheet({ purpose, onClose, ...inputs }: EffectSheetProps) {
  const t = useTx()
  // The sheet still shows it on its way out.
  const [shown, setShown] = useState<EffectSheetPurpose>('replace')
  // Set while rendering, so React renders again with the right title before anything is shown. The
  // comparison ends the loop, and a `purpose` of null is skipped: after "append" and then null,
  // `shown` is still "append".
  if (purpose && purpose !== shown) setShown(purpose)

  return (
    <BottomSheet
      visible={purpose !== null}
      scrollable
      title={t(shown === 'append' ? 'light.diy.addUnit' : 'light.diy.chooseEffect')}
      subtitle={t('light.diy.chooseEffectHint')}
      onClose={onClose}
    >
      <Effects {...inputs} purpose={shown} onClose={onClose} />
    </BottomSheet>
  )
}

/** Some seventy moving pictures, which are there only as long as the sheet is. Those that fill it come first. */
function Effects({ editor, progress, purpose, onClose }: EffectSheetProps & { purpose: EffectSheetPurpose }) {
  const { recipe, mode, unitIndex, edit, select } = editor
  const t = useTx()
  // Music is left out of mixed recipes.
  const offered = diyEffects.filter(({ effect }) => mode === 'simple' || effect !== 'music')
  // The second argument is how many effects fill the window: a height of 800 gives 800 / 200 = 4.
  // Only the first `drawn` effects are rendered.
  const drawn = useDrawnSoFar(offered.length, Math.ceil(useWindowSize().height / lowestEffect))
  // Each picture is built from this unit, so it keeps the unit's colours, speed and intensity. An
  // appended unit starts out with them too.
  const unit = recipe.units[unitIndex]
  if (!unit) return null
  const previewed = (effect: BuiltInEffect, variant: number) => unitForEffect(unit, effect, variant)

  // When appending, the limit is checked first, and the selection moves only if `edit` reports
  // success. A refused edit leaves the selected unit as it was, but the sheet still closes.
  function choose(effect: BuiltInEffect, variant: number) {
    if (purpose === 'replace') editor.chooseEffect(effect, variant)
    else if (canAddUnit(mode, recipe) && edit((before) => appendUnit(before, previewed(effect, variant)))) {
      // `recipe` is the one from this render, without the new unit, so its length is the new
      // unit's index: after three units, the fourth is at 3.
      select(recipe.units.length)
    }
    onClose()
  }

  return offered.slice(0, drawn).map(({ effect, variants }) => (
    <View key={effect} role="group" aria-label={t(effectKey({ effect }))} style={styles.effect}>
      <Text kind="name" role="heading">
        {t(effectKey({ effect }))}
      </Text>
      <View style={styles.variants}>
        {variants.map((variant) => {
          // Nothing is marked when appending, since the unit to come has no effect yet.
          const isChosen = purpose === 'replace' && effect === unit.effect && variant === unit.variant
          return (
            <Pressable
              key={variant}
              role="button"
              aria-selected={isChosen}
              onPress={() => choose(effect, variant)}
              style={[styles.variant, isChosen && styles.chosen]}
            >
              <EffectPreview unit={previewed(effect, variant)} progress={progress} />
              <Text
                kind="label"
                isStrong={isChosen}
                color={isChosen ? 'amberText' : 'mutedStrong'}
                maxFontSizeMultiplier={1.3}
                style={styles.centered}
              >
                {t(variantKey({ effect, variant }))}
              </Text>
            </Pressable>
          )
        })}
        {variants.length % 2 === 1 && <View style={styles.gap} />}
      </View>
    </View>
  ))
}

/** Four pictures with their heading, and some of what the sheet has above them. */
const lowestEffect = 200

/**
 * With a basis of 46% two variants fit in a row and a third wraps, and `flexGrow` shares out what
 * is left. `gap` has the same basis and side padding, so an odd last variant stays as wide as
 * those above it.
 */
const styles = StyleSheet.create({
  effect: { gap: 8 },
  variants: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  variant: {
    flexGrow: 1,
    flexBasis: '46%',
    alignItems: 'center',
    gap: 6,
    paddingVertical: 10,
    paddingHorizontal: 6,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
    outlineOffset: -2,
  },
  // Beside a last one that stands alone.
  gap: { flexGrow: 1, flexBasis: '46%', paddingHorizontal: 6 },
  chosen: { backgroundColor: darkColors.amberSoft },
  centered: { textAlign: 'center' },
})
