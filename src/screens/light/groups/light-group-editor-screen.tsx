/*
 * Keeps a draft of a group's name and members and shows it in the editor page, for a new group as
 * well as a stored one. The draft is filled from the listed group once, then changes through edit
 * alone, so later news of the group doesn't overwrite typing. The favourite choice is held apart
 * from the draft and joins it on saving. Saving, dissolving and the sheet for clashing changes go
 * through useGroupChanges.
 */
import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import { GroupEditorPage, Message, PrimaryButton, stillMissing } from '../../../ui'
import { BothChangedSheet } from '../../both-changed-sheet'
import { isGroupChanged } from '../../changed-group'
import { type ScreenProps, useAppNavigation } from '../../navigation'
import { inAnyRole, perGarden } from '../../per-garden'
import { UnknownDevices, useAreDevicesUnread } from '../../unknown-devices'
import { awaitsGroup, draftOf, newDraft, presentMembers, stripCandidates } from './group-members'
import { useGroupChanges } from './use-group-changes'

type EditorProps = ScreenProps<'GroupEditor'>

/** Joins light strips into a group. */
export const LocalLightGroupEditorScreen = perGarden(LightGroupEditor, (here, { route }) => [
  inAnyRole(here),
  route.params?.groupId,
])

function LightGroupEditor({ navigation, route }: EditorProps) {
  const groupId = route.params?.groupId
  const t = useTx()
  const mayControl = useMayControl()
  // Undefined for a new group, and also for a stored one while the garden's groups haven't
  // arrived.
  const listed = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId))
  const [draft, setDraft] = useState(() => (listed ? draftOf(listed) : newDraft(t('groups.newName'))))
  // Setting state while rendering makes React render again at once, before the empty draft is
  // seen. It can't loop: the draft then has a group, and awaitsGroup gives false.
  if (listed && awaitsGroup(draft)) setDraft(draftOf(listed))

  const { group, name } = draft
  const favorites = useHomeShortcutFavorites()
  // Null until the user touches the switch; saving passes on whether that happened.
  const [chosenFavorite, setChosenFavorite] = useState<boolean | null>(null)
  // A new group starts as a favourite; a stored one asks the favourites, with its own homeVisible
  // to go by.
  const storedFavorite =
    !group || favorites.isFavorite(homeShortcutKey({ kind: 'strip-group', id: group.id }), group.homeVisible)
  // A chosen false must win over a stored true, which || would lose.
  const homeVisible = chosenFavorite ?? storedFavorite

  const [search, setSearch] = useState('')
  const devices = useDevices((hub) => hub.devices)
  const areUnread = useAreDevicesUnread()
  const hasMore = useDevices((hub) => hub.cloudDevicesHasMore)
  // Counted without the search, so a search that finds nothing doesn't claim that the garden has
  // no strips.
  const hasStrips = devices.some(({ kind }) => kind === 'light-strip')
  // A strip missing from an unread or partial list may still exist, so the draft's members stay
  // whole until the list is complete. After that, three chosen strips of which one was removed
  // become two, and those two are shown, checked for saving and saved.
  const memberIds = areUnread || hasMore ? draft.memberIds : presentMembers(devices, draft.memberIds)
  const cloudPower = useDevices((hub) => hub.cloudPower)
  // A favourite switched on and off again equals the stored one and is no unsaved work.
  const changes = useGroupChanges({
    navigation,
    hasUnsavedWork: isGroupChanged(draft, t('groups.newName')) || homeVisible !== storedFavorite,
    setDraft,
  })
  // Marking the draft as touched is what keeps a group that arrives late from replacing it.
  const edit = (change: { name: string } | { memberIds: string[] }) =>
    setDraft({ ...draft, ...change, isTouched: true })

  return (
    <>
      <GroupEditorPage
        isNew={!group}
        subtitle={t('mcl.types.light-strip')}
        name={name}
        onNameChange={(text) => edit({ name: text })}
        isFavorite={homeVisible}
        areFavoritesLoaded={favorites.loaded}
        onFavoriteChange={setChosenFavorite}
        candidates={stripCandidates(devices, memberIds, search).map(({ strip, isBound, isUnfit }) => ({
          id: strip.id,
          name: strip.displayName,
          detail: isBound ? strip.model : t('groups.cloudBindingRequired'),
          isOn: cloudPower[strip.id] === true,
          isUnfit,
        }))}
        instead={hasStrips ? undefined : areUnread ? <UnknownDevices /> : <NoStrips />}
        memberIds={memberIds}
        onMembersChange={(chosen) => edit({ memberIds: chosen })}
        search={search}
        onSearch={setSearch}
        mayEdit={mayControl}
        running={changes.running}
        lack={
          stillMissing(!name.trim() && t('groups.name')) ?? (memberIds.length === 0 && t('mcl.chooseMembers'))
        }
        canSave={favorites.loaded && name.trim() !== '' && memberIds.length > 0}
        onSave={() =>
          void changes.save({ ...draft, memberIds }, { homeVisible, isChosen: chosenFavorite !== null })
        }
        onDissolve={group ? () => void changes.dissolve(group) : undefined}
        onBack={navigation.goBack}
      />
      <BothChangedSheet {...changes.bothChanged} />
    </>
  )
}

/**
 * Takes the place of the candidates once the devices have been read and no light strip is among
 * them.
 */
function NoStrips() {
  const t = useTx()
  const navigation = useAppNavigation()
  return (
    <Message icon={MagnifyingGlassIcon} title={t('mcl.noMatchingMembers')} body={t('groups.addStripHint')}>
      <PrimaryButton
        kind="secondary"
        label={t('home.addDevice')}
        icon={PlusIcon}
        onPress={() => navigation.navigate('AddDevice')}
      />
    </Message>
  )
}
