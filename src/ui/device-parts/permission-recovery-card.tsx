/*
 * Draws a warning with a fixed heading, the caller's message and one action. It neither checks nor
 * requests a permission itself: a press only runs `onAction`, and the caller decides when the card
 * appears and goes.
 */
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { GlassCard } from '../card'
import { Pressable } from '../pressable'
import { Text } from '../text'
import { darkColors } from '../theme'

/**
 * Both texts are drawn as given, so they have to come translated.
 */
type PermissionRecoveryCardProps = { message: string; actionLabel: string; onAction: () => void }

/** Asks for what Bluetooth lacks. */
export function PermissionRecoveryCard({ message, actionLabel, onAction }: PermissionRecoveryCardProps) {
  const t = useTx()
  return (
    <GlassCard style={styles.card}>
      <WarningCircleIcon size={25} color={darkColors.danger} />
      <View style={styles.texts}>
        <Text isStrong color="text">
          {t('connection.recoverBle')}
        </Text>
        <Text kind="badge">{message}</Text>
      </View>
      <Pressable role="button" onPress={onAction} hitSlop={8} style={styles.action}>
        <Text kind="label" isStrong color="amberText">
          {actionLabel}
        </Text>
      </Pressable>
    </GlassCard>
  )
}

/**
 * This border colour wins because `GlassCard` puts the style it is given after its own. The action
 * is at least 34 high, and its `hitSlop` of 8 on each side makes that 50 for touches.
 */
const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 10,
    padding: 14,
    borderColor: 'rgba(229,154,141,0.28)',
  },
  // With large text the action goes below.
  texts: { flexGrow: 1, flexBasis: 130, gap: 2 },
  action: { minHeight: 34, flexShrink: 1, justifyContent: 'center' },
})
