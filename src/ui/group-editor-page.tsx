import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useTx } from '../i18n'
import { GlassCard } from './card'
import { Field } from './field'
import { HomeFavoriteRow, type MemberCandidate, MemberChoice, MembershipFooter } from './group-membership'
import { groupMembershipEditorStyles as styles } from './group-membership-styles'
import { Screen } from './screen'
import { ScreenHeader } from './screen-header'
import { ViewOnlyNotice } from './states'

type GroupEditorPageProps = {
  isNew: boolean
  /** Whose lights these are, or which. */
  subtitle: string
  name: string
  onNameChange: (name: string) => void
  isFavorite: boolean
  areFavoritesLoaded: boolean
  onFavoriteChange: (isFavorite: boolean) => void
  /** Those that the search finds. */
  candidates: readonly MemberCandidate[]
  /** In place of the candidates while there is nothing to search among. */
  instead?: ReactNode
  /** All that are chosen, found or not. */
  memberIds: readonly string[]
  onMembersChange: (memberIds: string[]) => void
  search: string
  onSearch: (text: string) => void
  /** Whoever may not still sees what the group is made of. */
  mayEdit: boolean
  running: 'save' | 'dissolve' | null
  canSave: boolean
  /** What the group still needs. */
  lack: string | false | null
  onSave: () => void
  /** Left out for a group that isn't there yet. */
  onDissolve?: () => void
  onBack: () => void
  /** In place of the usual one. */
  margin?: number
  /** Above the form. */
  status?: ReactNode
  /** What else decides about the members, under the name. */
  children?: ReactNode
}

/** Joins lights into a group, whatever they hang on. */
export function GroupEditorPage(props: GroupEditorPageProps) {
  const { isNew, mayEdit, running, memberIds, margin, onDissolve } = props
  const t = useTx()
  const isBusy = running !== null
  const isLocked = !mayEdit || isBusy
  const margins = margin !== undefined && { paddingHorizontal: margin }

  return (
    <>
      <ScreenHeader
        title={t(isNew ? 'mcl.createGroup' : 'mcl.editGroup')}
        subtitle={props.subtitle}
        onBack={() => {
          if (!isBusy) props.onBack()
        }}
      />
      <Screen contentStyle={[styles.page, margins]}>
        {!mayEdit && <ViewOnlyNotice />}
        {props.status}
        <GlassCard flat>
          <View style={styles.fields}>
            <Field
              label={t('groups.name')}
              placeholder={t('mcl.groupNamePlaceholder')}
              maxLength={100}
              value={props.name}
              editable={!isLocked}
              onChangeText={props.onNameChange}
            />
            {props.children}
          </View>
          <HomeFavoriteRow
            value={props.isFavorite}
            disabled={isLocked || !props.areFavoritesLoaded}
            onChange={props.onFavoriteChange}
          />
        </GlassCard>
        <MemberChoice
          candidates={props.candidates}
          instead={props.instead}
          memberIds={memberIds}
          search={props.search}
          onSearch={props.onSearch}
          disabled={!mayEdit}
          isSaving={isBusy}
          onChange={props.onMembersChange}
        />
      </Screen>
      <MembershipFooter
        count={memberIds.length}
        running={running}
        canSave={mayEdit && props.canSave}
        lack={mayEdit && props.lack}
        onSave={props.onSave}
        onDissolve={mayEdit ? onDissolve : undefined}
        style={margins}
      />
    </>
  )
}
