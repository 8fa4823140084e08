// The app doesn't use this yet.

import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { StyleSheet } from 'react-native'
import { type MessageKey, useTx } from '../../i18n'
import type { GroupDeviceOption } from '../../state/unified-groups'
import { CheckBox, ChipRow, Field, GlassCard, LightRow, Notice, Placeholder, Text, withFacts } from '../../ui'
import type { TypeFilter } from './group-selection'
import type { UnifiedGroupEditorState } from './use-unified-group-editor'

/** Which lights belong to the group. */
export function DevicesStep({ editor }: { editor: UnifiedGroupEditorState }) {
  const t = useTx()
  const { selection, inventory, search, setSearch } = editor
  const { visibleOptions, isMissing } = selection

  // Lights already known stay on screen during a reload: placeholders appear only while the list
  // is empty. Since the search is already applied to visibleOptions, one that matches nothing ends
  // in the same text as an inventory without lights.
  return (
    <>
      <GlassCard flat style={styles.search}>
        <Field
          label={t('unifiedGroup.search')}
          placeholder={t('unifiedGroup.search')}
          icon={MagnifyingGlassIcon}
          value={search}
          onChangeText={setSearch}
        />
      </GlassCard>
      <TypeChips editor={editor} />
      {inventory.isLoading && visibleOptions.length === 0 && (
        <Placeholder count={3} label={t('unifiedGroup.loadingDevices')} />
      )}
      {visibleOptions.length > 0 && (
        <GlassCard flat>
          {visibleOptions.map((option) => (
            <DeviceRow key={option.key} option={option} editor={editor} />
          ))}
        </GlassCard>
      )}
      {!inventory.isLoading && visibleOptions.length === 0 && (
        <Text style={styles.centered}>{t('unifiedGroup.noDevices')}</Text>
      )}
      {isMissing && <Notice title={t('unifiedGroup.missingDevices')} />}
    </>
  )
}

/**
 * As a Record, this fails to compile when TypeFilter gains a type that has no label here.
 */
const typeNames: Record<TypeFilter, MessageKey> = {
  all: 'areas.all',
  'light-strip': 'unifiedGroup.type.strip',
  tw: 'unifiedGroup.type.tw',
  rgbtw: 'unifiedGroup.type.rgbtw',
}

/** Once a light is chosen, its type is. */
function TypeChips({ editor: { selection, isSaving, setTypeFilter } }: { editor: UnifiedGroupEditorState }) {
  const t = useTx()
  // Once a light is chosen, shownType equals groupType and every other chip is disabled: with a tw
  // light chosen, even 'all' is locked.
  const { filters, shownType, groupType } = selection
  return (
    <ChipRow
      options={filters.map((type) => ({
        value: type,
        label: t(typeNames[type]),
        disabled: isSaving || (groupType !== null && type !== groupType),
      }))}
      value={shownType}
      onChange={setTypeFilter}
    />
  )
}

function DeviceRow({ option, editor }: { option: GroupDeviceOption; editor: UnifiedGroupEditorState }) {
  const t = useTx()
  const { type, name, subtitle, disabledReason } = option
  const isChosen = editor.isChosen(option)
  // Another type is no reason to lock a row: once a light is chosen, the list holds only lights of
  // its type.
  const isLocked = disabledReason !== undefined || !editor.canWrite
  const typeLabel = type === 'light-strip' ? t('unifiedGroup.type.strip') : type.toUpperCase()
  // A subtitle that merely repeats the type is dropped: 'TW' stays 'TW', while 'Terrace' gives 'TW
  // · Terrace'.
  const detail = subtitle && subtitle !== typeLabel ? `${typeLabel} · ${subtitle}` : typeLabel

  // The key is built from the reason's code, so each code needs its own message under
  // unifiedGroup.deviceReason.
  const reason = disabledReason && t(`unifiedGroup.deviceReason.${disabledReason}`)

  // The row itself is the checkbox and takes the press; CheckBox only gets the state to draw.
  // Without a subtitle, filter(Boolean) keeps a stray separator out of the spoken label.
  return (
    <LightRow
      type={type}
      name={name}
      details={reason ? [detail, reason] : [detail]}
      isLit={isChosen}
      role="checkbox"
      aria-label={withFacts([name, subtitle].filter(Boolean).join(' · '), reason)}
      aria-checked={isChosen}
      disabled={isLocked}
      onPress={() => editor.toggle(option)}
      end={<CheckBox isChecked={isChosen} disabled={isLocked} />}
    />
  )
}

const styles = StyleSheet.create({
  search: { padding: 14 },
  centered: { textAlign: 'center' },
})
