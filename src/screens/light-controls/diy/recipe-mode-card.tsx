/*
 * Switches the recipe between simple and mixed and, for a simple one without music, between
 * looping and playing once. The mode goes through `setEditorMode`, while the loop type is an
 * ordinary `edit` of the recipe. Both controls show what the editor holds.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { Segments } from '../../../ui'
import { DiyCard } from './diy-card'
import type { DiyEditor } from './use-diy-recipe'

export function RecipeModeCard({ editor }: { editor: DiyEditor }) {
  const { mode, recipe, readOnly, edit, setEditorMode } = editor
  const t = useTx()
  // Music ends when somebody stops it.
  const canLoop = mode === 'simple' && recipe.units[0]?.effect !== 'music'

  // Any `loopType` other than "once" is shown as "loop", without changing the recipe until
  // somebody chooses.
  return (
    <DiyCard title={t('light.diy.recipeMode')}>
      <View style={styles.choices}>
        <Segments
          inset
          isFitted
          aria-label={t('light.diy.recipeMode')}
          options={[
            { value: 'simple', label: t('light.diy.simple'), disabled: readOnly },
            { value: 'mixed', label: t('light.diy.mixed'), disabled: readOnly },
          ]}
          value={mode}
          onChange={setEditorMode}
          style={styles.choice}
        />
        {canLoop && (
          <Segments
            inset
            isFitted
            options={[
              { value: 'loop', label: t('stripCloud.loop.Loop'), disabled: readOnly },
              { value: 'once', label: t('stripCloud.loop.Once'), disabled: readOnly },
            ]}
            value={recipe.loopType === 'once' ? 'once' : 'loop'}
            onChange={(loopType) => edit((before) => ({ ...before, loopType }))}
            style={styles.choice}
          />
        )}
      </View>
    </DiyCard>
  )
}

/**
 * The two controls stand side by side from a width of 140 + 8 + 140 = 288. Below that the second
 * wraps, and each grows to the full line.
 */
const styles = StyleSheet.create({
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  choice: { flexGrow: 1, minWidth: 140 },
})
