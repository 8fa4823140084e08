import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import type { ReactNode } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { GlassCard } from './card'
import { SmallButton } from './small-buttons'
import { Text } from './text'
import { darkColors } from './theme'
import { useSpoken } from './use-spoken'

type UpdateCardProps = {
  title: string
  /** A word or two. */
  status: string
  /** It only takes time: nothing is asked of the user. */
  pending: boolean
  /** One line or several. */
  message: string
  /** Why it is so, or what the actions reach beyond the thing itself. */
  scope?: string
  actions: readonly UpdateAction[]
  children?: ReactNode
}

type UpdateAction = {
  label: string
  disabled?: boolean
  onPress: () => void
  /** In place of the title and the label. */
  'aria-label'?: string
}

/** In a sheet of updates: one that its device hasn't confirmed yet, and what can be done about it. */
export function UpdateCard(props: UpdateCardProps) {
  const { title, status, message, scope, pending, actions, children } = props
  const t = useTx()
  useSpoken(`${title}: ${status}`, { onlyChanges: true })
  return (
    <GlassCard flat style={styles.update}>
      <View style={styles.head}>
        <Text kind="name" style={styles.shrinking}>
          {title}
        </Text>
        <View role="status" style={styles.status}>
          {pending ? (
            <View style={styles.spinner}>
              <ActivityIndicator aria-hidden size="small" color={darkColors.amberText} style={styles.small} />
            </View>
          ) : (
            <WarningCircleIcon size={16} color={darkColors.amberText} />
          )}
          <Text kind="label" color="amberText" style={styles.shrinking}>
            {status}
          </Text>
        </View>
      </View>
      <Text color="text">{message}</Text>
      {scope ? <Text kind="detail">{scope}</Text> : null}
      {children}
      {actions.length > 0 && (
        <View style={styles.actions}>
          {actions.map((action) => (
            <SmallButton
              key={action.label}
              aria-label={t('automationUpdates.actionNamed', { name: title, action: action.label })}
              {...action}
            />
          ))}
        </View>
      )}
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  update: { gap: 8, padding: 14 },
  head: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  shrinking: { flexShrink: 1 },
  status: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 6 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 4 },
})
