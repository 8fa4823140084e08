// Where a group's members are chosen: a list with a search, and the bar below the page that saves the choice.

import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { UsersThreeIcon } from 'phosphor-react-native/src/icons/UsersThree'
import type { ReactNode } from 'react'
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { useTx } from '../i18n'
import { IconButton, PrimaryButton } from './buttons'
import { CheckBox } from './check-box'
import { Footer } from './footer'
import { groupMembershipEditorStyles as styles } from './group-membership-styles'
import { LargeSectionHeader, TextLink } from './links'
import { LongRows } from './long-rows'
import { areAllChosen, withAllToggled, withToggled } from './member-selection'
import { Pressable } from './pressable'
import { SearchBox } from './search-box'
import { Message } from './states'
import { SwitchRow } from './switch-row'
import { Text } from './text'

/**
 * What one line of the list is drawn from. MemberChoice keeps `id` and `isUnfit` for itself and
 * spreads the rest into MemberRow, so a field added here reaches the row as a prop.
 */
export type MemberCandidate = {
  /**
   * Compared with `memberIds` and used as the line's React key, so two candidates must not share
   * one.
   */
  id: string
  name: string
  detail: string
  /**
   * Colours the dot at the row's end: amber when true, muted when false.
   */
  isOn: boolean
  /** It can't belong to the group. */
  isUnfit?: boolean
}

/**
 * The choice and the search text both belong to the caller: nothing is kept here, so a change
 * shows only once new props come back.
 */
type MemberChoiceProps = {
  /** Those that the search finds. */
  candidates: readonly MemberCandidate[]
  /** In place of the candidates while there is nothing to search among. */
  instead?: ReactNode
  /** All that are chosen, found or not. */
  memberIds: readonly string[]
  /**
   * Only shown in the box. The caller has to narrow `candidates` to match it.
   */
  search: string
  onSearch: (text: string) => void
  /** Nobody may choose; looking for something is still allowed. */
  disabled: boolean
  /**
   * Locks the rows and the link as `disabled` does, and the search box as well.
   */
  isSaving: boolean
  /**
   * Gets the whole new list rather than the difference, including ids that the search hides. A
   * newly chosen id goes to the end: pressing a in [a, b] gives [b], and pressing it again gives
   * [b, a].
   */
  onChange: (memberIds: string[]) => void
}

/**
 * The count covers all of `memberIds`, while the link acts only on the candidates shown. With a
 * and b chosen and b and c shown, it offers to select and yields [a, b, c]; now that b and c are
 * both chosen, it offers to clear and leaves [a].
 */
export function MemberChoice(props: MemberChoiceProps) {
  const { candidates, memberIds, search, onSearch, isSaving, onChange } = props
  const t = useTx()
  // Shared by the link and every row. The link is also off when no candidate fits, and since
  // `every` is true for an empty list, a search without matches turns it off too.
  const isLocked = props.disabled || isSaving

  // An unfit candidate that is already chosen stays so: its row is disabled, and withAllToggled
  // passes over it both when adding and when removing.
  return (
    <View style={styles.members}>
      <View style={styles.toolbar}>
        <View style={styles.title}>
          <LargeSectionHeader label={t('mcl.chooseMembers')} />
          <Text kind="detail">{t('mcl.selectedMembersShort', { count: memberIds.length })}</Text>
        </View>
        <TextLink
          label={t(areAllChosen(memberIds, candidates) ? 'mcl.clearVisible' : 'mcl.selectVisible')}
          disabled={isLocked || candidates.every(({ isUnfit }) => isUnfit)}
          onPress={() => onChange(withAllToggled(memberIds, candidates))}
        />
      </View>
      <SearchBox
        placeholder={t('mcl.searchGroupMembers')}
        value={search}
        editable={!isSaving}
        onChange={onSearch}
      />
      {candidates.length === 0 ? (
        (props.instead ?? <Message icon={MagnifyingGlassIcon} title={t('mcl.noMatchingMembers')} />)
      ) : (
        <LongRows
          items={candidates}
          keyOf={({ id }) => id}
          gap={styles.rows.gap}
          renderItem={({ id, isUnfit, ...candidate }) => (
            <MemberRow
              {...candidate}
              isChosen={memberIds.includes(id)}
              disabled={isLocked || isUnfit === true}
              onPress={() => onChange(withToggled(memberIds, id))}
            />
          )}
        />
      )}
    </View>
  )
}

type MemberRowProps = {
  name: string
  detail: string
  /** Left out where nobody asks. */
  isOn?: boolean
  isChosen: boolean
  /**
   * Blocks the press, but greys the name and the box only while the row isn't chosen, so a locked
   * list still shows clearly who belongs to the group.
   */
  disabled: boolean
  onPress: () => void
}

/** One of several that can be chosen together. */
export const MemberRow = ({ name, detail, isOn, isChosen, disabled, onPress }: MemberRowProps) => (
  <Pressable
    role="checkbox"
    aria-checked={isChosen}
    disabled={disabled}
    onPress={onPress}
    style={[styles.row, isChosen && styles.rowChosen]}
  >
    <CheckBox isChecked={isChosen} disabled={disabled && !isChosen} />
    <View style={styles.texts}>
      <Text
        kind="name"
        color={disabled && !isChosen ? 'mutedStrong' : 'text'}
        maxFontSizeMultiplier={1.5}
        numberOfLines={1}
      >
        {name}
      </Text>
      <Text kind="detail">{detail}</Text>
    </View>
    {isOn !== undefined && <View style={[styles.dot, isOn && styles.dotOn]} />}
  </Pressable>
)

/**
 * The switch keeps no state of its own here: `value` changes only when the caller answers
 * `onChange`.
 */
type HomeFavoriteRowProps = { value: boolean; disabled: boolean; onChange: (isFavorite: boolean) => void }

/** Whether the group stands on the home tab. */
export function HomeFavoriteRow({ value, disabled, onChange }: HomeFavoriteRowProps) {
  const t = useTx()
  return (
    <SwitchRow
      icon={UsersThreeIcon}
      title={t('groups.showOnHome')}
      subtitle={t('groups.showOnHomeHint')}
      value={value}
      disabled={disabled}
      onChange={onChange}
    />
  )
}

type MembershipFooterProps = {
  count: number
  /**
   * Null while nothing runs. Either action blocks both buttons, so saving and dissolving can't be
   * started on top of each other.
   */
  running: 'save' | 'dissolve' | null
  /**
   * Decides alone whether an idle footer lets the user save; a `count` of 0 doesn't block it here.
   */
  canSave: boolean
  /**
   * Handed to the save button as its `whyNot`. It doesn't disable anything, so it has to be kept
   * in step with `canSave`.
   */
  lack: string | false | null
  onSave: () => void
  /** Left out for a group that can't be dissolved: a new one, or somebody else's. */
  onDissolve?: () => void
  style?: StyleProp<ViewStyle>
}

/**
 * Derives both buttons' state from `running`: only 'save' changes the save button's label and
 * marks it as running, whereas 'dissolve' merely disables it and dims the bin.
 */
export function MembershipFooter(props: MembershipFooterProps) {
  const { count, running, canSave, lack, onSave, onDissolve, style } = props
  const t = useTx()
  const isSaving = running === 'save'
  const isBusy = running !== null
  return (
    <Footer style={[styles.footer, style]}>
      <View accessible>
        <Text kind="title" color="amberText">
          {count}
        </Text>
        <Text kind="detail">{t('mcl.devicesSelected')}</Text>
      </View>
      <PrimaryButton
        label={t(isSaving ? 'mcl.groupSaving' : 'common.save')}
        isRunning={isSaving}
        disabled={!canSave || isBusy}
        whyNot={lack}
        onPress={onSave}
        style={styles.save}
      />
      {onDissolve && (
        <IconButton
          icon={TrashIcon}
          variant="danger"
          diameter={49}
          aria-label={t('mcl.deleteGroup')}
          disabled={isBusy}
          onPress={onDissolve}
          style={[styles.dissolve, isBusy && styles.disabled]}
        />
      )}
    </Footer>
  )
}
