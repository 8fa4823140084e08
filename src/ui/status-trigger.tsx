import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native'
import { useTx } from '../i18n'
import { Pressable } from '../platform/views/pressable'
import { SpokenText } from './spoken-text'
import { darkColors } from './theme'

type ExecutionStatusTriggerProps = {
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
  return (
    <Pressable
      role="button"
      aria-label={label}
      accessibilityHint={hint}
      hitSlop={{ top: 8, bottom: 8 }}
      onPress={onPress}
      style={({ pressed }) => [styles.trigger, pressed && styles.pressed]}
    >
      {needsAttention ? (
        <WarningCircleIcon size={16} color={darkColors.amberText} />
      ) : (
        <View style={styles.spinner}>
          <ActivityIndicator size="small" color={darkColors.mutedStrong} style={styles.small} />
        </View>
      )}
      <SpokenText style={[styles.text, styles.summary, needsAttention && styles.attention]}>
        {summary}
      </SpokenText>
      <Text style={[styles.view, styles.attention]}>{action ?? t('automationUpdates.view')}</Text>
      <CaretRightIcon size={13} color={darkColors.amberText} />
    </Pressable>
  )
}

const styles = StyleSheet.create({
  trigger: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 28 },
  pressed: { opacity: 0.72 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  summary: { flexShrink: 1 },
  text: { fontSize: 12, lineHeight: 18, color: darkColors.mutedStrong },
  attention: { color: darkColors.amberText },
  view: { flexShrink: 0, marginLeft: 'auto', fontSize: 12, lineHeight: 18 },
})
