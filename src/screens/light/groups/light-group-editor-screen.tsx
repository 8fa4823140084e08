import { useState } from 'react'
import { View } from 'react-native'
import { useTx } from '../../../i18n'
import { useCorvane, useMayControl } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useDevices } from '../../../state/devices'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import {
  Field,
  GlassCard,
  groupMembershipEditorStyles,
  HomeFavoriteRow,
  MemberChoice,
  MembershipFooter,
  Screen,
  ScreenHeader,
  ViewOnlyNotice,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { awaitsGroup, draftOf, newDraft, stripCandidates, withAllToggled, withToggled } from './group-members'
import { useGroupChanges } from './use-group-changes'

type EditorProps = ScreenProps<'GroupEditor'>

/** Joins light strips into a group. Nothing of one account, garden or role outlives it. */
export function LocalLightGroupEditorScreen(props: EditorProps) {
  const workspace = useCorvane(workspaceKey)
  return <LightGroupEditor key={JSON.stringify([workspace, props.route.params?.groupId])} {...props} />
}

function LightGroupEditor({ navigation, route }: EditorProps) {
  const groupId = route.params?.groupId
  const t = useTx()
  const canEdit = useMayControl()
  const listed = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId))
  const [draft, setDraft] = useState(() => (listed ? draftOf(listed) : newDraft(t('groups.newName'))))
  if (listed && awaitsGroup(draft)) setDraft(draftOf(listed))

  const { group, name, memberIds } = draft
  const favorites = useHomeShortcutFavorites()
  const [chosenFavorite, setChosenFavorite] = useState<boolean | null>(null)
  const storedFavorite =
    !group || favorites.isFavorite(homeShortcutKey({ kind: 'strip-group', id: group.id }), group.homeVisible)
  const homeVisible = chosenFavorite ?? storedFavorite

  const changes = useGroupChanges(navigation, favorites.setFavorite)
  const isSaving = changes.isRunning
  const isLocked = !canEdit || isSaving
  const canSave = canEdit && favorites.loaded && name.trim() !== '' && memberIds.length > 0
  const edit = (change: { name: string } | { memberIds: string[] }) =>
    setDraft({ ...draft, ...change, isTouched: true })

  return (
    <>
      <ScreenHeader
        title={t(group ? 'mcl.editGroup' : 'mcl.createGroup')}
        subtitle={t('mcl.types.light-strip')}
        onBack={() => {
          if (!isSaving) navigation.goBack()
        }}
      />
      <Screen contentStyle={groupMembershipEditorStyles.page}>
        {!canEdit && <ViewOnlyNotice />}
        <GlassCard flat>
          <View style={groupMembershipEditorStyles.field}>
            <Field
              label={t('management.name')}
              placeholder={t('mcl.groupNamePlaceholder')}
              maxLength={100}
              value={name}
              editable={!isLocked}
              onChangeText={(text) => edit({ name: text })}
            />
          </View>
          <HomeFavoriteRow
            value={homeVisible}
            disabled={isLocked || !favorites.loaded}
            onChange={setChosenFavorite}
          />
        </GlassCard>
        <Members
          memberIds={memberIds}
          disabled={!canEdit}
          isSaving={isSaving}
          onChange={(chosen) => edit({ memberIds: chosen })}
        />
      </Screen>
      <MembershipFooter
        count={memberIds.length}
        isSaving={isSaving}
        canSave={canSave}
        onSave={() =>
          void changes.save({
            group: group && (listed ?? group),
            name: name.trim(),
            homeVisible,
            memberIds,
          })
        }
        onDissolve={group && canEdit ? () => changes.dissolve(group) : undefined}
      />
    </>
  )
}

type MembersProps = {
  memberIds: readonly string[]
  disabled: boolean
  isSaving: boolean
  onChange: (memberIds: string[]) => void
}

function Members({ memberIds, disabled, isSaving, onChange }: MembersProps) {
  const t = useTx()
  const devices = useDevices((hub) => hub.devices)
  const cloudPower = useDevices((hub) => hub.cloudPower)
  const [search, setSearch] = useState('')
  const shown = stripCandidates(devices, memberIds, search)

  return (
    <MemberChoice
      candidates={shown.map(({ strip, isBound, isChosen, isEligible }) => ({
        id: strip.id,
        name: strip.displayName,
        detail: isBound ? strip.model : t('groups.cloudBindingRequired'),
        isOn: cloudPower[strip.id] === true,
        isChosen,
        isUnfit: !isEligible,
      }))}
      count={memberIds.length}
      search={search}
      onSearch={setSearch}
      disabled={disabled}
      isSaving={isSaving}
      onToggle={(id) => onChange(withToggled(memberIds, id))}
      onToggleAll={() => onChange(withAllToggled(memberIds, shown))}
    />
  )
}
