/*
 * Lets the user make or change a group of a controller's lamps: its name, type, members and place
 * among the home favourites. `GroupEditor` looks up the stored group, takes a draft of it once the
 * controller's detail is there, and chooses between the form and the missing state. `GroupForm`
 * derives its fields from the draft and sends every edit back up as a whole new draft. Saving and
 * dissolving run in `useGroupSave`, which may also replace the draft when somebody else has
 * changed the group; `BothChangedSheet` shows the questions that arise from that.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { createRequestId } from '../../../cloud'
import { useTx } from '../../../i18n'
import { useMayControl } from '../../../state/garden'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import {
  allGroups,
  allLamps,
  endpointTypeLabel,
  type LampGroup,
  type MultiChannelLightRouteSource,
} from '../../../state/lamps'
import { ChoiceChips, GroupEditorPage, stillMissing, Text } from '../../../ui'
import { BothChangedSheet } from '../../both-changed-sheet'
import { isGroupChanged } from '../../changed-group'
import type { ScreenProps } from '../../navigation'
import { inAnyRole, perGarden } from '../../per-garden'
import { useControllerDetail } from '../device/use-controller-detail'
import { MissingPreviewState, PREVIEW_PAGE_PADDING } from '../kit'
import { useMultiChannelLightRouteSource } from '../source'
import { ControllerGroupStatus } from '../updates'
import {
  createGroupDraft,
  type GroupDraft,
  groupableTypes,
  groupCandidates,
  otherGroupOf,
} from './group-draft'
import { useGroupSave } from './use-group-save'

type EditorProps = ScreenProps<'MultiChannelLightGroupEditor'>

/** Joins lamps of a controller into a group. */
export const MultiChannelLightGroupEditorScreen = perGarden(GroupEditor, (here, { route }) => [
  inAnyRole(here),
  route.params.deviceId,
  route.params.groupId,
])

function GroupEditor({ navigation, route }: EditorProps) {
  const { deviceId, groupId, initialType } = route.params
  const t = useTx()
  const api = useMultiChannelLightRouteSource(deviceId)
  const { device, mode, capabilities } = api
  const group = allGroups(device).find(({ id }) => id === groupId) ?? null
  const [draft, setDraft] = useState<GroupDraft | null>(null)
  // Null until the user departs from the stored favourite. It lives here and not in the form
  // because it counts as unsaved work, even where the draft itself is untouched.
  const [chosenFavorite, setChosenFavorite] = useState<boolean | null>(null)
  // A null `group` is only a problem where the route names one: without a `groupId` there is
  // nothing to look up.
  const isKnown = device.id === deviceId && (groupId === undefined || group !== null)
  // The draft decides this, not the route: when a save adopts a null group, the editor goes on as
  // it does for a new one.
  const isBegunAnew = draft?.group === null
  const isChanged =
    chosenFavorite !== null || (draft !== null && isGroupChanged(draft, t('mcl.defaultGroupName')))
  const saving = useGroupSave({
    api,
    hasUnsavedWork: device.id === deviceId && isChanged,
    setDraft,
    onSaved: navigation.goBack,
    // The group's own screen lies below.
    onDissolved: () => navigation.pop(2),
  })
  const detail = useControllerDetail(deviceId, mode, { onlyWhenMissing: true })
  // React allows a component to set its own state while rendering and renders again at once;
  // `!draft` is what keeps this from looping. It waits for the detail because the types are
  // counted from the lamps. As it happens once, a new group keeps one id through all attempts to
  // save it, and later changes of the stored group don't overwrite what the user has typed.
  if (!draft && isKnown && !detail.isMissing && capabilities.groupCreation) {
    const types = groupableTypes(device, mode)
    const newName = t('mcl.defaultGroupName')
    setDraft(createGroupDraft({ group, newId: createRequestId(), newName, types, initialType }))
  }

  // Whoever has changed a group that somebody else dissolves can still save it.
  const isKept = isKnown || isBegunAnew || isChanged || saving.running || saving.isLeaving
  // Another device than the one asked for rules out everything, unsaved work included. Otherwise a
  // single reason to keep the form is enough: while a group is dissolved it may vanish from the
  // store, and `running`, then `isLeaving`, keep the form in place.
  const isMissing = device.id !== deviceId || !isKept
  if (!draft || isMissing) {
    return <MissingPreviewState title={t('mcl.editGroup')} detail={detail} onBack={navigation.goBack} />
  }
  return (
    <>
      <GroupForm
        api={api}
        group={group}
        isNew={draft.group === null}
        draft={draft}
        onChange={setDraft}
        chosenFavorite={chosenFavorite}
        onFavoriteChange={setChosenFavorite}
        saving={saving}
        onBack={navigation.goBack}
      />
      <BothChangedSheet {...saving.bothChanged} />
    </>
  )
}

type GroupFormProps = {
  api: MultiChannelLightRouteSource
  group: LampGroup | null
  isNew: boolean
  draft: GroupDraft
  onChange: (draft: GroupDraft) => void
  /** Null for what is stored. */
  chosenFavorite: boolean | null
  /**
   * Gets null when the user returns to the stored value, so that going there and back leaves
   * nothing unsaved: with true stored, choosing false gives false, and choosing true again gives
   * null.
   */
  onFavoriteChange: (chosen: boolean | null) => void
  saving: ReturnType<typeof useGroupSave>
  onBack: () => void
}

function GroupForm(props: GroupFormProps) {
  const { api, group, isNew, draft, onChange, chosenFavorite, onFavoriteChange, saving, onBack } = props
  const { device, mode, capabilities } = api
  const { running, save, askToDissolve } = saving
  const t = useTx()
  const mayEdit = useMayControl()
  const favorites = useHomeShortcutFavorites()
  const [search, setSearch] = useState('')

  const { id, name, type, group: edited } = draft
  const types = groupableTypes(device, mode)
  // These `memberIds` can be fewer than the draft's: with lamps a and b of the draft's type and c
  // of another, the draft may hold all three and this gives [a, b]. Counting and saving must use
  // this list, or lamps of the wrong type, or ones that have left the controller, would be sent
  // along.
  const { visible, memberIds } = groupCandidates(device, draft, search)
  const shortcutKey = homeShortcutKey({ kind: 'controller-group', controllerId: device.id, id })
  // A new group starts as a favourite; there is no stored choice to ask for.
  const storedFavorite = isNew || favorites.isFavorite(shortcutKey)
  const isFavorite = chosenFavorite ?? storedFavorite
  // Builds on the draft of this render, so a second call in the same handler would undo the first.
  // Fields that change together belong in one call.
  const edit = (change: Partial<GroupDraft>) => onChange({ ...draft, ...change })

  // The label also serves as the chip's value, and `chooseType` finds the type by comparing
  // labels, so two types must not end up with the same one.
  const typeLabel = (lampType: typeof type) =>
    `${endpointTypeLabel(lampType)} ${allLamps(device).filter((lamp) => lamp.type === lampType).length}`
  // Members of the former type stay in the draft and are merely filtered out. The search is
  // emptied because it would otherwise go on hiding lamps of the new type. A label that matches no
  // type changes nothing.
  function chooseType(label: string) {
    const next = types.find((lampType) => typeLabel(lampType) === label)
    if (!next) return
    edit({ type: next })
    setSearch('')
  }
  return (
    <GroupEditorPage
      isNew={isNew}
      subtitle={device.name}
      name={name}
      onNameChange={(text) => edit({ name: text })}
      isFavorite={isFavorite}
      areFavoritesLoaded={favorites.loaded}
      onFavoriteChange={(chosen) => onFavoriteChange(chosen === storedFavorite ? null : chosen)}
      candidates={visible.map((lamp) => {
        // The draft's own id is left out of the search, so a member of this very group isn't
        // listed as belonging elsewhere.
        const other = otherGroupOf(device, lamp.id, id)
        return {
          id: lamp.id,
          name: lamp.name,
          detail: other ? t('mcl.inOtherGroup', { name: other.name }) : t('mcl.availableForGroup'),
          isOn: lamp.on === true,
        }
      })}
      memberIds={memberIds}
      onMembersChange={(chosen) => {
        // Those of another type come back with it.
        const others = draft.memberIds.filter((memberId) => !memberIds.includes(memberId))
        // Only the members that the page was given are replaced. If the draft holds [a, c], c
        // being of another type, and the page reports [a, b], the draft becomes [c, a, b].
        edit({ memberIds: [...others, ...chosen] })
      }}
      search={search}
      onSearch={setSearch}
      mayEdit={mayEdit}
      running={running}
      lack={stillMissing(!name.trim() && t('groups.name')) ?? (memberIds.length < 2 && t('mcl.chooseTwo'))}
      canSave={capabilities.groups && favorites.loaded && name.trim() !== '' && memberIds.length > 1}
      onSave={() => save({ ...draft, memberIds }, isFavorite)}
      onDissolve={edited ? () => askToDissolve(edited) : undefined}
      onBack={onBack}
      margin={PREVIEW_PAGE_PADDING}
      status={
        mode === 'cloud' && (
          <ControllerGroupStatus controllerId={device.id} groupId={group?.id} allowSync={false} />
        )
      }
    >
      {isNew && types.length > 0 && (
        <View style={styles.types}>
          <Text kind="label" isStrong>
            {t('mcl.groupType')}
          </Text>
          <ChoiceChips
            options={types.map(typeLabel)}
            value={typeLabel(type)}
            disabled={running !== null}
            onChange={chooseType}
          />
        </View>
      )}
    </GroupEditorPage>
  )
}

const styles = StyleSheet.create({
  types: { gap: 8 },
})
