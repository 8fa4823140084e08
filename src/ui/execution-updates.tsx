// Tells of scenes and groups whose lights haven't all answered: one line on the screen, the details in a sheet.

import { NavigationContext } from '@react-navigation/native'
import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useContext, useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native'
import { useTx } from '../i18n'
import { Pressable } from '../platform/views/pressable'
import type { ExecutionIssue, ExecutionIssueAction, ExecutionUpdatesSource } from '../state/executions'
import { AllConfirmed } from './all-confirmed'
import { PrimaryButton } from './buttons'
import { GlassCard } from './card'
import { executionSummary } from './execution-summary'
import { BottomSheet } from './sheet/bottom-sheet'
import { SpokenText } from './spoken-text'
import { ExecutionStatusTrigger } from './status-trigger'
import { darkColors, radii } from './theme'
import { UpdatesToolbar } from './updates-toolbar'

type ExecutionUpdatesProps = {
  /** Off while the screen shows something else in place of the sheet. */
  active?: boolean
  updates: ExecutionUpdatesSource
  /** Whose texts it takes; "executionUpdates" where scenes and groups come together. */
  prefix: 'sceneExecution' | 'groupExecution' | 'executionUpdates'
}

/** A sheet that was opened for one account, yard and role is never shown to another. */
export const ExecutionUpdates = (props: ExecutionUpdatesProps) => (
  <ScopedUpdates key={props.updates.scopeKey} {...props} />
)

function ScopedUpdates({ active = true, updates, prefix }: ExecutionUpdatesProps) {
  const t = useTx()
  const navigation = useContext(NavigationContext)
  const [isOpen, setIsOpen] = useState(false)
  const [expandedKey, setExpandedKey] = useState<string | null>(null)
  if (isOpen && !active) setIsOpen(false)

  function close() {
    setIsOpen(false)
    setExpandedKey(null)
  }

  useEffect(
    () =>
      navigation?.addListener('blur', () => {
        setIsOpen(false)
        setExpandedKey(null)
      }),
    [navigation],
  )

  const { issues } = updates
  const parts = executionSummary(issues)
  const summary = parts.map(({ key, count }) => t(key, { count })).join(' · ')

  return (
    <>
      {issues.length > 0 && (
        <ExecutionStatusTrigger
          label={`${t(`${prefix}.open`)}：${summary}`}
          summary={summary}
          needsAttention={parts.some(({ needsAttention }) => needsAttention)}
          onPress={() => setIsOpen(true)}
        />
      )}
      <BottomSheet visible={isOpen} scrollable title={t(`${prefix}.title`)} onClose={close}>
        {issues.length > 0 ? (
          <>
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
              <SpokenText style={styles.hint}>
                {t(`${prefix}.refreshUnchanged`, { count: updates.refreshUnchanged })}
              </SpokenText>
            )}
          </>
        ) : (
          <AllConfirmed text={t(`${prefix}.confirmed`)} />
        )}
        <PrimaryButton kind="secondary" label={t('deviceUpdates.close')} onPress={close} />
      </BottomSheet>
    </>
  )
}

/** So many related actions are shown at first. */
const shownActions = 2

type IssueProps = { issue: ExecutionIssue; isExpanded: boolean; onToggle: () => void }

function Issue({ issue: { name, status, related }, isExpanded, onToggle }: IssueProps) {
  const t = useTx()
  const Caret = isExpanded ? CaretDownIcon : CaretRightIcon
  const toggleLabel = isExpanded
    ? t('sceneExecution.collapse')
    : t('sceneExecution.allRelated', { count: related.length })
  return (
    <GlassCard flat style={styles.issue}>
      <View style={styles.head}>
        <Text style={styles.name}>{name}</Text>
        <View style={styles.status}>
          <IssueIcon status={status} />
          <Text style={[styles.hint, styles.shrinking, status === 'failed' && styles.failed]}>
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
          style={({ pressed }) => [styles.link, styles.toggle, pressed && styles.pressed]}
        >
          <Text style={styles.linkText}>{toggleLabel}</Text>
          <Caret size={12} color={darkColors.amberText} />
        </Pressable>
      )}
    </GlassCard>
  )
}

const IssueIcon = ({ status }: Pick<ExecutionIssue, 'status'>) =>
  status === 'pending' ? (
    <View style={styles.spinner}>
      <ActivityIndicator size="small" color={darkColors.mutedStrong} style={styles.small} />
    </View>
  ) : (
    <WarningCircleIcon size={16} color={status === 'failed' ? darkColors.danger : darkColors.amberText} />
  )

const Action = ({ action }: { action: ExecutionIssueAction }) => (
  <View style={styles.action}>
    <Text style={styles.actionName}>{action.name}</Text>
    <Text style={styles.message}>{useActionMessage(action)}</Text>
  </View>
)

function useActionMessage({ message, status, on }: ExecutionIssueAction): string {
  const t = useTx()
  if (message) return message
  switch (status) {
    case 'unavailable':
      return t('sceneExecution.unavailable')
    case 'ambiguous':
      return `${t(on ? 'scenes.open' : 'scenes.close')} · ${t('scenes.cloudItem.ambiguous')}`
    case 'failed':
    case 'not_sent':
      return `${t(on ? 'scenes.open' : 'scenes.close')} · ${t('scenes.cloudItem.failed')}`
    default:
      return `${t(on ? 'scenes.open' : 'scenes.close')} · ${t('scenes.cloudItem.pending')}`
  }
}

const styles = StyleSheet.create({
  hint: { fontSize: 12, lineHeight: 18, color: darkColors.mutedStrong },
  shrinking: { flexShrink: 1 },
  link: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  linkText: { flexShrink: 1, fontSize: 12, lineHeight: 18, color: darkColors.amberText },
  pressed: { opacity: 0.72 },
  issue: { gap: 10, padding: 14 },
  head: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  name: { flexShrink: 1, fontSize: 15, lineHeight: 22, fontWeight: '600', color: darkColors.text },
  status: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 6 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  failed: { color: darkColors.danger },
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
  actionName: { flexShrink: 1, fontSize: 13, lineHeight: 20, color: darkColors.text },
  message: { flexShrink: 1, fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
  toggle: { gap: 4, alignSelf: 'flex-start' },
})
