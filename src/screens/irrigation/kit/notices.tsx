/*
 * Draws two kinds of message that stand among a screen's cards: a coloured notice with an icon,
 * and a card with a spinner for the time of a wait. The kind of a notice picks its icon and both
 * its colours from one table. It also decides how the notice reaches a screen reader: an error is
 * an alert and its title goes to `useSpoken`, while the other kinds are a plain status.
 */
import { InfoIcon } from 'phosphor-react-native/src/icons/Info'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import type { ReactNode } from 'react'
import { ActivityIndicator, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { darkColors, GlassCard, radii, Text, useSpoken } from '../../../ui'

type InlineNoticeProps = {
  /**
   * The keys of `tones` are the permitted kinds, so an entry added there is accepted here at once.
   */
  kind?: keyof typeof tones
  title: string
  body?: string
  style?: StyleProp<ViewStyle>
  /** What can be done about it. */
  children?: ReactNode
}

export function InlineNotice({ kind = 'info', title, body, style, children }: InlineNoticeProps) {
  const { icon: NoticeIcon, color, ground } = tones[kind]
  // A hook has to be called in every drawing, so the kind is told apart inside the argument and
  // not around the call.
  useSpoken(kind === 'error' ? title : '')
  return (
    <View
      role={kind === 'error' ? 'alert' : 'status'}
      style={[styles.notice, { backgroundColor: ground }, style]}
    >
      <NoticeIcon size={20} color={color} />
      <View style={styles.texts}>
        <Text isStrong style={{ color }}>
          {title}
        </Text>
        {body ? <Text style={styles.shrinking}>{body}</Text> : null}
        {children && <View style={styles.remedy}>{children}</View>}
      </View>
    </View>
  )
}

export const LoadingCard = ({ label }: { label: string }) => (
  <GlassCard flat style={styles.loading}>
    <ActivityIndicator aria-hidden size="small" color={darkColors.amberText} />
    <Text role="status" style={styles.shrinking}>
      {label}
    </Text>
  </GlassCard>
)

/**
 * Warning and error share an icon, so only colour and role tell them apart. The table can stand
 * below its users because they read it when they draw, after the module has run to its end.
 */
const tones = {
  info: { icon: InfoIcon, color: darkColors.blueBright, ground: darkColors.blueSoft },
  warning: { icon: WarningCircleIcon, color: darkColors.amberText, ground: darkColors.amberSoft },
  error: { icon: WarningCircleIcon, color: darkColors.danger, ground: darkColors.dangerSoft },
}

const styles = StyleSheet.create({
  notice: { flexDirection: 'row', gap: 10, padding: 14, borderRadius: radii.lg },
  texts: { flex: 1, gap: 2 },
  shrinking: { flexShrink: 1 },
  remedy: { flexDirection: 'row', paddingTop: 8 },
  loading: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14 },
})
