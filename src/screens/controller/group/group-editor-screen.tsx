/*
 * Shows a form for making or changing a group of a controller's lamps, built from a header,
 * fields, a member list and a footer. The exported component only puts a key on `GroupEditor`, so
 * that another workspace, controller or group begins with fresh state. `GroupEditor` takes the
 * draft once and owns it, while `GroupForm` displays it and passes each edit up as a complete
 * draft. The search text and the favourite choice stay in the form and are lost with it.
 */
import { useState } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { createRequestId } from '../../../cloud'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import {
  allGroups,
  allLamps,
  endpointTypeLabel,
  type LampGroup,
  type MultiChannelLightRouteSource,
} from '../../../state/preview'
import {
  ChipRow,
  darkColors,
  Field,
  GlassCard,
  groupMembershipEditorStyles,
  HomeFavoriteRow,
  MemberChoice,
  MembershipFooter,
  Screen,
  ScreenHeader,
  showDialog,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { MissingPreviewState, PREVIEW_PAGE_PADDING } from '../kit'
import { useMultiChannelLightRouteSource } from '../source'
import { ControllerGroupStatus } from '../updates'
import {
  createGroupDraft,
  type GroupDraft,
  groupableTypes,
  groupCandidates,
  isNameValid,
  otherGroupOf,
  toggled,
} from './group-draft'
import { useGroupSave } from './use-group-save'

type EditorProps = ScreenProps<'MultiChannelLightGroupEditor'>

/** Joins lamps of a controller into a group. Nothing of one account, garden or role outlives it. */
export function MultiChannelLightGroupEditorScreen(props: EditorProps) {
  const { deviceId, groupId } = props.route.params
  const workspace = useCorvane(workspaceKey)
  // JSON keeps the parts apart, where plain joining would make ["a", "bc"] and ["ab", "c"] the
  // same key. An undefined `groupId` turns into null inside the array, which differs from any id,
  // since those are written in quotes.
  return <GroupEditor key={JSON.stringify([workspace, deviceId, groupId])} {...props} />
}

function GroupEditor({ navigation, route }: EditorProps) {
  const { deviceId, groupId, initialType } = route.params
  const t = useTx()
  const api = useMultiChannelLightRouteSource(deviceId)
  const { device, mode, capabilities } = api
  const group = allGroups(device).find(({ id }) => id === groupId) ?? null
  const saving = useGroupSave({
    api,
    onSaved: navigation.goBack,
    // The group's own screen lies below.
    onDissolved: () => navigation.pop(2),
  })
  const [draft, setDraft] = useState<GroupDraft | null>(null)
  // For a new group the right device is enough; for an existing one the group must also be found
  // on it.
  const isKnown = device.id === deviceId && (groupId === undefined || group !== null)
  // Runs until a draft exists and then no more: setting state while rendering makes React render
  // again straight away, and without `!draft` that would never end. The stored group is thus
  // copied once, and what changes in the store afterwards doesn't reach the fields.
  if (!draft && isKnown && capabilities.groups) {
    const types = groupableTypes(device, mode)
    const newName = t('mcl.defaultGroupName')
    setDraft(createGroupDraft({ group, newId: createRequestId(), newName, types, initialType }))
  }

  const isMissing = device.id !== deviceId || !(isKnown || saving.isSubmitting || saving.isLeaving)
  // Without `capabilities.groups` no draft is made, so a controller that can't have its groups
  // changed ends up on this page as well.
  if (!draft || isMissing) {
    return <MissingPreviewState title={t('mcl.editGroup')} onBack={navigation.goBack} />
  }
  return (
    <GroupForm
      api={api}
      group={group}
      isNew={groupId === undefined}
      draft={draft}
      onChange={setDraft}
      saving={saving}
      onBack={navigation.goBack}
    />
  )
}

type GroupFormProps = {
  api: MultiChannelLightRouteSource
  group: LampGroup | null
  /**
   * Follows from the route, so it doesn't flip when the stored group appears or disappears while
   * the form is open.
   */
  isNew: boolean
  draft: GroupDraft
  onChange: (draft: GroupDraft) => void
  saving: ReturnType<typeof useGroupSave>
  onBack: () => void
}

function GroupForm({ api, group, isNew, draft, onChange, saving, onBack }: GroupFormProps) {
  const { device, mode, capabilities } = api
  const { isSubmitting, save, dissolve } = saving
  const t = useTx()
  const favorites = useHomeShortcutFavorites()
  const [search, setSearch] = useState('')
  // Null until the row is touched. From then on the choice wins, even if the stored favourite
  // changes underneath.
  const [chosenFavorite, setChosenFavorite] = useState<boolean | null>(null)

  const { id, name, type } = draft
  // The search narrows `visible` but not `memberIds`: a chosen lamp that the search hides stays
  // chosen and still counts towards the two that a group needs.
  const { visible, memberIds, areAllChosen } = groupCandidates(device, draft, search)
  // The draft has its id before the group is first saved, so the key is the same before and after.
  const shortcutKey = homeShortcutKey({ kind: 'controller-group', controllerId: device.id, id })
  // This has to be `??`: with `||`, a favourite that the user has just switched off would fall
  // back to the stored true.
  const isFavorite = chosenFavorite ?? (isNew || favorites.isFavorite(shortcutKey))
  // Waits for the favourites because `isFavorite` is handed over with the save, and before they
  // are loaded it may not reflect what is stored.
  const canSave = capabilities.groups && favorites.loaded && isNameValid(name) && memberIds.length > 1
  // Spreads the draft as it was at this render. Two calls in one handler would lose the first
  // change, which is why `chooseType` passes type and members together.
  const edit = (change: Partial<GroupDraft>) => onChange({ ...draft, ...change })

  // A group holds lamps of one type, so the members are dropped along with the old type. If they
  // were only filtered out, they would return as soon as the user switched back.
  function chooseType(next: typeof type) {
    edit({ type: next, memberIds: [] })
    setSearch('')
  }
  function toggleVisible() {
    const visibleIds = visible.map((lamp) => lamp.id)
    const others = memberIds.filter((memberId) => !visibleIds.includes(memberId))
    // When lamps are added, the set removes duplicates and keeps the order of choice: members [a,
    // b] and visible [b, c] become [a, b, c].
    edit({ memberIds: areAllChosen ? others : [...new Set([...memberIds, ...visibleIds])] })
  }
  const confirmDissolve = () =>
    showDialog({
      title: t('mcl.deleteGroup'),
      message: t('mcl.deleteGroupConfirm'),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('common.delete'), style: 'destructive', onPress: () => dissolve(id) },
      ],
    })

  return (
    <>
      <ScreenHeader
        title={t(isNew ? 'mcl.createGroup' : 'mcl.editGroup')}
        subtitle={device.name}
        onBack={() => {
          if (!isSubmitting) onBack()
        }}
      />
      <Screen contentStyle={[groupMembershipEditorStyles.page, styles.margins]}>
        {mode === 'cloud' && (
          <ControllerGroupStatus controllerId={device.id} groupId={group?.id} allowSync={false} />
        )}
        <GlassCard flat style={groupMembershipEditorStyles.field}>
          <Field
            label={t('management.name')}
            placeholder={t('mcl.groupNamePlaceholder')}
            maxLength={100}
            value={name}
            editable={!isSubmitting}
            onChangeText={(text) => edit({ name: text })}
          />
        </GlassCard>
        {isNew && (
          <View style={[styles.types, isSubmitting && styles.locked]}>
            <Text style={styles.label}>{t('mcl.groupType')}</Text>
            <ChipRow
              label={t('mcl.groupType')}
              margin={PREVIEW_PAGE_PADDING}
              options={groupableTypes(device, mode).map((each) => ({
                value: each,
                label: `${endpointTypeLabel(each)} ${allLamps(device).filter((lamp) => lamp.type === each).length}`,
              }))}
              value={type}
              onChange={chooseType}
            />
          </View>
        )}
        <GlassCard flat>
          <HomeFavoriteRow
            value={isFavorite}
            disabled={isSubmitting || !favorites.loaded}
            onChange={setChosenFavorite}
          />
        </GlassCard>
        <MemberChoice
          candidates={visible.map((lamp) => {
            // Being in another group is only mentioned in the lamp's detail line; it doesn't keep
            // the lamp out of the candidates.
            const other = otherGroupOf(device, lamp.id, id)
            return {
              id: lamp.id,
              name: lamp.name,
              detail: other ? t('mcl.inOtherGroup', { name: other.name }) : t('mcl.availableForGroup'),
              isOn: lamp.on === true,
              isChosen: memberIds.includes(lamp.id),
            }
          })}
          count={memberIds.length}
          search={search}
          onSearch={setSearch}
          isSaving={isSubmitting}
          onToggle={(lampId) => edit({ memberIds: toggled(memberIds, lampId) })}
          onToggleAll={toggleVisible}
        />
      </Screen>
      <MembershipFooter
        count={memberIds.length}
        isSaving={isSubmitting}
        canSave={canSave}
        onSave={() => save({ id, name: name.trim(), type, memberIds }, isFavorite)}
        onDissolve={isNew ? undefined : confirmDissolve}
        style={styles.margins}
      />
    </>
  )
}

/**
 * `locked` has to block touches as well as dim, because `ChipRow` is given no disabled state of
 * its own and faded chips could still be pressed.
 */
const styles = StyleSheet.create({
  margins: { paddingHorizontal: PREVIEW_PAGE_PADDING },
  types: { gap: 8 },
  label: { fontSize: 12, lineHeight: 18, fontWeight: '600', color: darkColors.mutedStrong },
  locked: { opacity: 0.42, pointerEvents: 'none' },
})
