/*
 * Draws one pressable row: a warning sign or a spinner, then the summary, then a link with a
 * caret. The link is mere text, so a press anywhere on the row calls the same handler. The summary
 * goes through SpokenText, which hands it to useSpoken on every render, so a changed summary
 * reaches it too.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { ActivityIndicator, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useTx } from '../i18n'
import { Pressable } from './pressable'
import { SpokenText } from './spoken-text'
import { Text } from './text'
import { darkColors } from './theme'

type ExecutionStatusTriggerProps = {
  /**
   * Has to be a plain string, because SpokenText takes nothing else as its children.
   */
  summary: string
  /** For screen readers, where the summary alone doesn't say what opens. */
  label?: string
  hint?: string
  /** Something went wrong or is uncertain; otherwise work is on its way. */
  needsAttention: boolean
  /** At its right end. */
  action?: string
  onPress: () => void
}

/** One line that tells of unfinished work and opens its details. */
export function ExecutionStatusTrigger(props: ExecutionStatusTriggerProps) {
  const { summary, label, hint, needsAttention, action, onPress } = props
  const t = useTx()
  // The summary's basis grows with the user's text size: 60 at scale 1, 120 at scale 2. The wider
  // basis makes the row wrap earlier, which sends the link to a line of its own.
  const { fontScale } = useWindowDimensions()
  return (
    <Pressable
      role="button"
      aria-label={label}
      accessibilityHint={hint}
      hitSlop={{ top: 8, bottom: 8 }}
      onPress={onPress}
      style={styles.trigger}
    >
      {needsAttention ? (
        <WarningCircleIcon size={16} color={darkColors.amberText} />
      ) : (
        <View style={styles.spinner}>
          <ActivityIndicator size="small" color={darkColors.mutedStrong} style={styles.small} />
        </View>
      )}
      <View style={styles.texts}>
        <SpokenText
          kind="label"
          color={needsAttention ? 'amberText' : 'mutedStrong'}
          style={[styles.summary, { flexBasis: 60 * fontScale }]}
        >
          {summary}
        </SpokenText>
        <View style={styles.view}>
          <Text kind="label" color="amberText">
            {action ?? t('automationUpdates.view')}
          </Text>
          <CaretRightIcon size={13} color={darkColors.amberText} />
        </View>
      </View>
    </Pressable>
  )
}

/**
 * The spinner is scaled, which changes its drawing but not its layout. The box of 16 around it
 * matches the warning sign, so the summary doesn't shift when one replaces the other.
 */
const styles = StyleSheet.create({
  trigger: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 28 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  // With large text the link goes below.
  texts: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 7 },
  summary: { flexGrow: 1, maxWidth: '100%' },
  view: { flexDirection: 'row', alignItems: 'center', gap: 7, marginLeft: 'auto' },
})
