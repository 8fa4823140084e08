/*
 * Draws the form for a strip's name, area and visibility on home. It keeps no state of its own:
 * the values come from `basics`, each control hands a patch of its one field to `change`, and the
 * button calls `save`. The sheet for changes made on both sides sits in the same view and gets all
 * it needs from `bothChanged`.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { CardSection, Field, GlassCard, PrimaryButton, SwitchRow, stillMissing } from '../../../ui'
import { BothChangedSheet } from '../../both-changed-sheet'
import { AreaChoices } from '../../onboarding'
import type { EditedBasics } from './use-strip-basics'

/** What the strip is called and where it belongs. Nothing counts until it is saved. */
export function StripBasics({ basics, canChange }: { basics: EditedBasics; canChange: boolean }) {
  const { form, change, areas, isSaving, canSave, save, bothChanged } = basics
  const t = useTx()
  // Also locked during a save, so that nobody types into a form that is already on its way.
  const isLocked = !canChange || isSaving

  // `whyNot` names the missing field only to somebody who may change the strip. A name of nothing
  // but spaces counts as missing, since `sharedStripBasics` trims it first.
  return (
    <View style={styles.basics}>
      <CardSection isPadded title={t('light.settings.basics')}>
        <Field
          label={t('light.settings.deviceName')}
          value={form.displayName}
          maxLength={40}
          editable={!isLocked}
          onChangeText={(displayName) => change({ displayName })}
        />
        <AreaChoices
          areas={areas}
          areaId={form.areaId}
          disabled={isLocked}
          onChange={(areaId) => change({ areaId })}
        />
      </CardSection>
      <GlassCard flat>
        <SwitchRow
          title={t('light.settings.homeDisplay')}
          subtitle={t('light.settings.homeDisplayHint')}
          value={form.homeVisible}
          disabled={isLocked}
          onChange={(homeVisible) => change({ homeVisible })}
        />
      </GlassCard>
      <PrimaryButton
        label={t(isSaving ? 'common.savingShort' : 'light.settings.save')}
        isRunning={isSaving}
        disabled={!canChange}
        whyNot={canChange && stillMissing(!canSave && t('light.settings.deviceName'))}
        onPress={save}
      />
      <BothChangedSheet {...bothChanged} />
    </View>
  )
}

const styles = StyleSheet.create({ basics: { gap: 12 } })
