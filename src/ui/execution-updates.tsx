// Tells of scenes and groups whose lights haven't all answered: one line on the screen, the details in a sheet.

import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import {
  type ExecutionIssue,
  type ExecutionIssueAction,
  type ExecutionUpdatesSource,
  issueStatus,
} from '../state/executions/execution-issue'
import { GlassCard } from './card'
import { executionSummary } from './execution-summary'
import { Pressable } from './pressable'
import { SpokenText } from './spoken-text'
import { Text } from './text'
import { darkColors, radii } from './theme'
import { UpdatesSheet } from './updates-sheet'
import { UpdatesToolbar } from './updates-toolbar'

type ExecutionUpdatesProps = {
  /** Off while the screen shows something else in place of the sheet. */
  active?: boolean
  /**
   * Its `scopeKey` serves as the React key below, so a new one throws away the open sheet and the
   * expanded issue.
   */
  updates: ExecutionUpdatesSource
  /** Whose texts it takes; "executionUpdates" where scenes and groups come together. */
  prefix: 'sceneExecution' | 'groupExecution' | 'executionUpdates'
}

/** A sheet that was opened for one account, yard and role is never shown to another. */
export const ExecutionUpdates = (props: ExecutionUpdatesProps) => (
  <ScopedUpdates key={props.updates.scopeKey} {...props} />
)

/**
 * Holds what the user has opened, and derives everything else from `updates` on each render. The
 * state can live here because the wrapper mounts a new instance for each scope.
 */
function ScopedUpdates({ active = true, updates, prefix }: ExecutionUpdatesProps) {
  const t = useTx()
  const [isOpen, setIsOpen] = useState(false)
  // One key for the whole list, so expanding an issue folds the one before. If that issue leaves
  // the list, the key simply matches no row.
  const [expandedKey, setExpandedKey] = useState<string | null>(null)
  // Setting state while rendering makes React render again at once, before an open sheet gets to
  // the screen. The condition is false by then, which ends the repetition. As the state itself is
  // reset, the sheet stays closed when `active` comes back, until someone opens it.
  if (isOpen && !active) setIsOpen(false)

  // Folds the expanded issue too, so that after this the sheet opens again with every issue short.
  function close() {
    setIsOpen(false)
    setExpandedKey(null)
  }

  const { issues } = updates
  const parts = executionSummary(issues)
  // Two device issues that aren't pending and one pending group give two parts, with the counts 2
  // and 1, joined as two texts with a dot between. Without issues it is an empty string.
  const summary = parts.map(({ key, count }) => t(key, { count })).join(' · ')

  // Rendered without issues as well: the sheet is told so by `hasUpdates`, while the confirmed
  // text is passed on regardless of the list.
  return (
    <UpdatesSheet
      hasUpdates={issues.length > 0}
      summary={summary}
      label={t('common.titled', { title: t(`${prefix}.open`), text: summary })}
      needsAttention={parts.some(({ needsAttention }) => needsAttention)}
      isOpen={isOpen}
      onOpen={() => setIsOpen(true)}
      onClose={close}
      title={t(`${prefix}.title`)}
      confirmedText={updates.isConfirmed ? t(`${prefix}.confirmed`) : null}
    >
      <UpdatesToolbar
        scope={t(`${prefix}.scope`)}
        isRefreshing={updates.refreshing}
        onRefresh={() => void updates.refresh()}
      />
      {issues.map((issue) => (
        <Issue
          key={issue.key}
          issue={issue}
          isExpanded={issue.key === expandedKey}
          onToggle={() => setExpandedKey(issue.key === expandedKey ? null : issue.key)}
        />
      ))}
      {updates.refreshUnchanged > 0 && (
        <SpokenText kind="label">
          {t(`${prefix}.refreshUnchanged`, { count: updates.refreshUnchanged })}
        </SpokenText>
      )}
    </UpdatesSheet>
  )
}

/** So many related actions are shown at first. */
const shownActions = 2

/**
 * Whether it's expanded is decided by the list, since only one issue may be at a time.
 */
type IssueProps = { issue: ExecutionIssue; isExpanded: boolean; onToggle: () => void }

/**
 * Folded it shows the first two related actions, expanded all of them, as a slice with an
 * undefined end runs to the end of the list. With two or fewer nothing is hidden, so there is no
 * toggle.
 */
function Issue({ issue: { name, status, related }, isExpanded, onToggle }: IssueProps) {
  const t = useTx()
  const Caret = isExpanded ? CaretDownIcon : CaretRightIcon
  // The count is of all related actions, not of the hidden ones: with five, of which two are
  // shown, the label gets 5.
  const toggleLabel = isExpanded
    ? t('sceneExecution.collapse')
    : t('sceneExecution.allRelated', { count: related.length })
  return (
    <GlassCard flat style={styles.issue}>
      <View style={styles.head}>
        <Text kind="name" style={styles.shrinking}>
          {name}
        </Text>
        <View style={styles.status}>
          <IssueIcon status={status} />
          <Text kind="label" color={status === 'failed' ? 'danger' : 'mutedStrong'} style={styles.shrinking}>
            {t(`sceneExecution.status.${status}`)}
          </Text>
        </View>
      </View>
      <View style={styles.actions}>
        {related.slice(0, isExpanded ? undefined : shownActions).map((action) => (
          <Action key={action.key} action={action} />
        ))}
      </View>
      {related.length > shownActions && (
        <Pressable
          role="button"
          aria-label={`${name} · ${toggleLabel}`}
          aria-expanded={isExpanded}
          hitSlop={10}
          onPress={onToggle}
          style={[styles.link, styles.toggle]}
        >
          <Text kind="label" color="amberText" style={styles.shrinking}>
            {toggleLabel}
          </Text>
          <Caret size={12} color={darkColors.amberText} />
        </Pressable>
      )}
    </GlassCard>
  )
}

/**
 * The spinner sits in a box of 16 by 16, the size of the warning icon, so the text beside it keeps
 * its place when one replaces the other. Red is for a failure alone; what is neither failed nor
 * pending is amber.
 */
const IssueIcon = ({ status }: Pick<ExecutionIssue, 'status'>) =>
  status === 'pending' ? (
    <View style={styles.spinner}>
      <ActivityIndicator aria-hidden size="small" color={darkColors.mutedStrong} style={styles.small} />
    </View>
  ) : (
    <WarningCircleIcon size={16} color={status === 'failed' ? darkColors.danger : darkColors.amberText} />
  )

/**
 * The message comes from a hook called within the JSX. That keeps React's rules only while it runs
 * on every render, so it can't be moved under a condition.
 */
const Action = ({ action }: { action: ExecutionIssueAction }) => (
  <View style={styles.action}>
    <Text color="text" style={styles.shrinking}>
      {action.name}
    </Text>
    <Text kind="detail" style={styles.shrinking}>
      {useActionMessage(action)}
    </Text>
  </View>
)

/**
 * Picks the most specific text there is: the action's own message, then the one for an unavailable
 * light, then its general status. `useTx` has to stay above the early returns, or the number of
 * hooks would differ between renders.
 */
function useActionMessage({ message, status, on }: ExecutionIssueAction): string {
  const t = useTx()
  // An empty message counts as none and goes on to the texts below.
  if (message) return message
  // Comes before the status is mapped, so an unavailable light is never told to be on or off.
  if (status === 'unavailable') return t('sceneExecution.unavailable')
  const result = t(`scenes.cloudItem.${issueStatus(status)}`)
  // A scene as a whole switches some lights on and others off.
  return on === undefined ? result : `${t(on ? 'scenes.open' : 'scenes.close')} · ${result}`
}

/**
 * React Native doesn't shrink flex items by default; without `shrinking` a long name or message
 * would run out of its row instead of wrapping.
 */
const styles = StyleSheet.create({
  shrinking: { flexShrink: 1 },
  link: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  issue: { gap: 10, padding: 14 },
  head: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  status: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 6 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  actions: {
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  action: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  toggle: { gap: 4, alignSelf: 'flex-start' },
})
