/*
 * Shows the unit at the editor's `unitIndex` and lets its speed, intensity, direction and, for
 * music, sensitivity be changed. The picture on top only asks the parent to open the choice of
 * effects. Edits go through `editUnit`, which takes a function that returns just the fields to
 * change. No state is kept here, so what is shown comes from the recipe on each render.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { RecipeUnit } from '../../../light-protocol'
import { ChoiceChips, darkColors, Pressable, radii, Segments, Text } from '../../../ui'
import { EffectPreview } from '../effect-preview'
import { PercentSlider } from '../percent-slider'
import { DiyCard } from './diy-card'
import { effectKey, variantKey } from './effect-names'
import type { DiyCardInputs } from './light-diy-editor-panel'
import { diyDirections, sensitivityOf, supportsDirection } from './recipe-edits'
import { Shine } from './shine'
import type { DiyEditor } from './use-diy-recipe'

/** What the chosen unit does, and how. */
export function EffectCard({ editor, progress, onChoose }: DiyCardInputs & { onChoose: () => void }) {
  const { recipe, readOnly, unitIndex, editUnit } = editor
  const t = useTx()
  const unit = recipe.units[unitIndex]
  // Nothing is drawn when the index has no unit. The check stands after `useTx` because hooks must
  // run in the same order on every render.
  if (!unit) return null

  // The sliders differ only in label, value and the field that `change` names: for speed,
  // `change(40)` gives `{ speed: 40 }`. Steps along the way are marked `isPassing`; the final
  // value is sent once more without the mark, so it counts as an edit of its own.
  const slider = (label: string, value: number, change: (value: number) => Partial<RecipeUnit>) => (
    <PercentSlider
      label={label}
      value={value}
      disabled={readOnly}
      onChange={(next) => editUnit(() => change(next), { isPassing: true })}
      onComplete={(next) => editUnit(() => change(next))}
    />
  )

  return (
    <DiyCard title={t('light.diy.effectType')}>
      <Pressable
        role="button"
        aria-label={`${t('light.diy.chooseEffect')}: ${t(variantKey(unit))}`}
        disabled={readOnly}
        onPress={onChoose}
        style={styles.effect}
      >
        <Shine colors={unit.colors} />
        <EffectPreview unit={unit} progress={progress} />
        <View style={styles.effectTexts}>
          <Text kind="section" maxFontSizeMultiplier={1.4}>
            {t(variantKey(unit))}
          </Text>
          <Text kind="detail">{t(effectKey(unit))}</Text>
        </View>
        <CaretRightIcon size={16} color={darkColors.muted} style={readOnly && styles.disabled} />
      </Pressable>
      <View style={styles.sliders}>
        {slider(t('light.diy.moveSpeed'), unit.speed, (speed) => ({ speed }))}
        {slider(t('light.intensity'), unit.intensity, (intensity) => ({ intensity }))}
        {unit.effect === 'music' &&
          slider(t('light.sensitivity'), sensitivityOf(unit), (sensitivity) => ({ sensitivity }))}
      </View>
      <Directions editor={editor} unit={unit} />
    </DiyCard>
  )
}

function Directions({ editor, unit }: { editor: DiyEditor; unit: RecipeUnit }) {
  const { recipe, readOnly, unitIndex, editUnit } = editor
  const t = useTx()
  // Directions are found by trial: each is put into the unit and the whole recipe is validated.
  // The result therefore depends on the effect and variant, and has to be worked out again after
  // every edit. The order stays that of `diyDirections`.
  const allowed = diyDirections.filter((direction) => supportsDirection(recipe, unitIndex, direction))
  const options = allowed.map((value) => ({
    value,
    label: t(`light.diy.directionNames.${value}`),
    disabled: readOnly,
  }))
  // Only the direction is returned, so the other fields of the unit stay as they are.
  const choose = (direction: RecipeUnit['direction']) => editUnit(() => ({ direction }))

  // Two or three directions are shown as segments. Any other number, one or none included, goes to
  // the chips.
  return (
    <View style={styles.direction}>
      <Text isStrong color="text">
        {t('light.diy.motionDirection')}
      </Text>
      {options.length === 2 || options.length === 3 ? (
        <Segments inset options={options} value={unit.direction} onChange={choose} />
      ) : (
        <ChoiceChips
          options={options.map(({ label }) => label)}
          value={t(`light.diy.directionNames.${unit.direction}`)}
          onChange={(chosen) => {
            // The chips know only labels, so the chosen one is looked up to get its direction
            // back. Labels must differ from each other in every language, or the first match would
            // win.
            const option = options.find(({ label }) => label === chosen)
            if (option) choose(option.value)
          }}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  effect: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignContent: 'center',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    padding: 12,
    borderRadius: radii.md,
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  disabled: { opacity: 0.42 },
  // Long words and large text go below the picture.
  effectTexts: { flexGrow: 1, flexBasis: 130 },
  sliders: { marginTop: -2, marginBottom: -10 },
  direction: { gap: 8 },
})
