import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../i18n'
import { Pressable } from '../../platform/views/pressable'
import { GlassCard } from '../card'
import { darkColors } from '../theme'

type PermissionRecoveryCardProps = { message: string; actionLabel: string; onAction: () => void }

/** Asks for what Bluetooth lacks. */
export function PermissionRecoveryCard({ message, actionLabel, onAction }: PermissionRecoveryCardProps) {
  const t = useTx()
  return (
    <GlassCard style={styles.card}>
      <WarningCircleIcon size={25} color={darkColors.danger} />
      <View style={styles.texts}>
        <Text style={styles.title}>{t('connection.recoverBle')}</Text>
        <Text style={styles.message}>{message}</Text>
      </View>
      <Pressable
        role="button"
        onPress={onAction}
        hitSlop={8}
        style={({ pressed }) => [styles.action, pressed && styles.pressed]}
      >
        <Text style={styles.actionText}>{actionLabel}</Text>
      </Pressable>
    </GlassCard>
  )
}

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
  title: { fontSize: 13, lineHeight: 19, fontWeight: '600', color: darkColors.text },
  message: { fontSize: 10, lineHeight: 16, color: darkColors.mutedStrong },
  action: { minHeight: 34, flexShrink: 1, justifyContent: 'center' },
  actionText: { fontSize: 12, lineHeight: 18, fontWeight: '600', color: darkColors.amberText },
  pressed: { opacity: 0.72 },
})
