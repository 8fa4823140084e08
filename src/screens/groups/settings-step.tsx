// The app doesn't use this yet.

import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { Field, GlassCard, SwitchRow } from '../../ui'
import { UnifiedGroupLightingControls } from './unified-group-lighting-controls'
import type { UnifiedGroupEditorState } from './use-unified-group-editor'

type SettingsStepProps = {
  /**
   * Holds the whole draft. This step has no state of its own: it shows the editor's values and
   * hands each edit to one of the editor's setters.
   */
  editor: UnifiedGroupEditorState
  onWheelGestureChange: (isActive: boolean) => void
}

/** How the group is called, and how it lights up. */
export function SettingsStep({ editor, onWheelGestureChange }: SettingsStepProps) {
  const t = useTx()
  // The name is locked while saving, and the favourite switch also until the favourites are
  // loaded. The lighting controls receive lamp lighting, strip lighting and the saved effect side
  // by side, and report through onValidityChange, so the editor learns whether the lighting fits
  // without working it out here.
  return (
    <>
      <GlassCard flat style={styles.name}>
        <Field
          label={t('unifiedGroup.name')}
          placeholder={t('unifiedGroup.namePlaceholder')}
          maxLength={100}
          value={editor.name}
          onChangeText={editor.setName}
          editable={!editor.isSaving}
        />
      </GlassCard>
      <UnifiedGroupLightingControls
        members={editor.selection.members}
        lampLighting={editor.lampLighting}
        stripLighting={editor.stripLighting}
        savedEffect={editor.savedEffect}
        onLampLightingChange={editor.setLampLighting}
        onStripLightingChange={editor.setStripLighting}
        onSavedEffectChange={editor.setSavedEffect}
        onValidityChange={editor.setIsLightingValid}
        onWheelGestureChange={onWheelGestureChange}
      />
      <GlassCard flat>
        <SwitchRow
          title={t('unifiedGroup.addFavorite')}
          value={editor.isFavorite}
          onChange={editor.setIsFavorite}
          disabled={editor.isSaving || !editor.areFavoritesLoaded}
        />
      </GlassCard>
    </>
  )
}

const styles = StyleSheet.create({ name: { padding: 14 } })
