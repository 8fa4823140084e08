/*
 * Shows the saved effects of the active yard as a list to pick from, with the current choice
 * marked. useEffectList supplies the records for the account, yard and workspace; each one is
 * checked for a reason not to be chosen and drawn as a row or a plain button. A press hands the
 * whole record to onSelect. The choice itself belongs to the parent, so the mark moves only when
 * selectedEffect changes.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { StyleSheet, View } from 'react-native'
import { type StripEffectRecord, stripCloudEffectIssue } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useDevices } from '../../../state/devices'
import { darkColors, GlassCard, LongRows, Pressable, Row, SmallButton, Text } from '../../../ui'
import { isOver, useVisit } from '../../visit'
import { EffectCount, EffectsUnread } from './effect-list-status'
import { effectKindKey } from './effect-texts'
import { useEffectList } from './use-effect-list'

export type StripEffectSelectionLibraryProps = {
  /**
   * Both parts count: the same effect at another revision is not the one that was chosen.
   */
  selectedEffect?: Pick<StripEffectRecord, 'id' | 'revision'> | null
  disabled?: boolean
  borderless?: boolean
  onSelect: (effect: StripEffectRecord) => void
  /** Why an effect can't be chosen here, in the user's words. */
  effectIssue?: (effect: StripEffectRecord) => string | null | undefined
  /** Of each effect's button. */
  selectLabel?: string
  /** Names a choice that was made elsewhere, or is no longer in the list. */
  otherChoice?: string
}

/** The yard's saved effects, to choose one of. */
export function StripEffectSelectionLibrary(props: StripEffectSelectionLibraryProps) {
  const { selectedEffect, disabled = false, borderless = false, onSelect, effectIssue } = props
  const t = useTx()
  const library = useDevices((hub) => hub.stripCloud)
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane(({ activeYard }) => activeYard?.id ?? null)
  const scopeKey = useCorvane(workspaceKey)
  // Tied to the workspace. It serves the list's reading and also stops late presses below.
  const { signal } = useVisit(scopeKey)
  const list = useEffectList({ library, scopeKey, accountId, yardId, signal })
  // Both are defined at module level, so the component type stays the same between renders and the
  // rows aren't mounted anew.
  const Choice = borderless ? PlainChoice : RowChoice
  // With revision 3 chosen and revision 4 in the list, no row is marked. Without a selection the
  // id is compared with undefined, which marks nothing either.
  const isChosen = ({ id, revision }: StripEffectRecord) =>
    selectedEffect?.id === id && selectedEffect.revision === revision
  // What was chosen stays as it was, whoever has changed the effect since.
  const changed = list.records.find(({ id }) => id === selectedEffect?.id)
  // If the list holds the chosen id, the effect's present name is used. With revision 3 chosen and
  // "Dawn" now at revision 4, the extra line speaks of an earlier version of "Dawn", while the row
  // of revision 4 can still be picked. Without an otherChoice from the parent there is no extra
  // line.
  const otherName =
    props.otherChoice && changed ? t('stripCloud.earlierVersion', { name: changed.name }) : props.otherChoice
  // Waits until the list is loaded; before that, a choice that is merely not read yet would be
  // shown as one from elsewhere.
  const otherChoice = list.isLoaded && !list.records.some(isChosen) ? otherName : undefined

  function reload() {
    list.distrust()
    list.reload()
  }

  return (
    <View style={styles.library}>
      {(list.records.length > 0 || !otherChoice) && <EffectCount key={scopeKey} list={list} />}
      {list.hasFailed && <EffectsUnread onReload={reload} />}
      {(list.records.length > 0 || otherChoice) && (
        <GlassCard flat style={borderless && styles.borderless}>
          {otherChoice && (
            <View style={styles.choice}>
              <Text isStrong color="text" style={styles.texts}>
                {otherChoice}
              </Text>
              <ChosenMark />
            </View>
          )}
          <LongRows
            items={list.records}
            keyOf={({ id }) => id}
            renderItem={(effect) => {
              // An effect with an issue of its own is read-only, and the parent's effectIssue
              // isn't asked about it. Either text takes the place of the effect's kind and locks
              // the choice. An empty text from the parent does neither.
              const issue = stripCloudEffectIssue(effect) ? t('stripCloud.readOnly') : effectIssue?.(effect)
              return (
                <Choice
                  name={effect.name}
                  detail={issue || t(effectKindKey(effect.content))}
                  isChosen={isChosen(effect)}
                  isLocked={disabled || Boolean(issue)}
                  selectLabel={props.selectLabel ?? t('stripCloud.chooseEffect')}
                  onPress={() => {
                    // A press that arrives after the visit has ended is dropped, so that an effect
                    // of the former workspace doesn't reach the parent.
                    if (!isOver(signal)) onSelect(effect)
                  }}
                />
              )
            }}
          />
        </GlassCard>
      )}
    </View>
  )
}

type ChoiceProps = {
  name: string
  detail: string
  isChosen: boolean
  isLocked: boolean
  selectLabel: string
  onPress: () => void
}

/**
 * The icon alone says nothing to a screen reader, so the wrapper carries the label.
 */
const ChosenMark = () => {
  const t = useTx()
  return (
    <View role="img" accessible aria-label={t('common.selected')}>
      <CheckIcon size={18} weight="bold" color={darkColors.amberText} />
    </View>
  )
}

/**
 * Row and button do the same, and a lock has to close both: the row loses its handler, the button
 * is disabled. A chosen row shows the mark in place of the button but can still be pressed, which
 * calls onSelect again.
 */
const RowChoice = ({ name, detail, isChosen, isLocked, selectLabel, onPress }: ChoiceProps) => (
  <Row
    title={name}
    subtitle={detail}
    onPress={isLocked ? undefined : onPress}
    right={
      isChosen ? (
        <ChosenMark />
      ) : (
        <SmallButton
          label={selectLabel}
          aria-label={`${selectLabel}: ${name}`}
          disabled={isLocked}
          onPress={onPress}
        />
      )
    }
  />
)

/**
 * The whole area is one button, so the label at its end is mere text and not a second button
 * inside the first. A lock dims the name and that label but not the detail, which then holds the
 * reason.
 */
const PlainChoice = ({ name, detail, isChosen, isLocked, selectLabel, onPress }: ChoiceProps) => (
  <Pressable
    role="button"
    aria-selected={isChosen}
    disabled={isLocked}
    onPress={onPress}
    style={styles.choice}
  >
    <View style={styles.texts}>
      <Text isStrong color="text" style={isLocked && styles.locked}>
        {name}
      </Text>
      <Text kind="detail">{detail}</Text>
    </View>
    {isChosen ? (
      <ChosenMark />
    ) : (
      <Text kind="label" color="amberText" style={[styles.select, isLocked && styles.locked]}>
        {selectLabel}
      </Text>
    )}
  </Pressable>
)

const styles = StyleSheet.create({
  library: { gap: 8 },
  borderless: { borderColor: 'transparent' },
  choice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    paddingVertical: 9,
    paddingHorizontal: 14,
    outlineOffset: -5,
  },
  // What says why stays readable.
  locked: { opacity: 0.42 },
  texts: { flex: 1, gap: 2 },
  select: { flexShrink: 0, maxWidth: '40%' },
})
