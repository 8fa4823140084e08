import type { ReactNode } from 'react'
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { cardReading } from '../platform/views/card-reading'
import { GradientView } from './gradient-view'
import { Pressable } from './pressable'
import { darkColors, radii } from './theme'

type GlassCardProps = {
  onPress?: () => void
  style?: StyleProp<ViewStyle>
  /** Without the warm sheen. */
  flat?: boolean
  /** What it stands for gives light: some of it shines on the card. */
  isLit?: boolean
  /** A pressable card with buttons of its own. Its texts and its name take their part of `cardReading`. */
  holdsControls?: boolean
  /** What screen readers say of a pressable card in place of its texts. */
  'aria-label'?: string
  children?: ReactNode
}

export function GlassCard(props: GlassCardProps) {
  const { onPress, flat = false, isLit = false, holdsControls = false, children } = props
  const style = [isLit && styles.lit, props.style]
  const content = (
    <>
      {!flat && <CardSurfaceGradient />}
      {isLit && <GradientView {...lamplight} style={styles.sheen} />}
      {children}
    </>
  )
  if (!onPress) return <View style={[styles.card, style]}>{content}</View>

  return (
    <Pressable
      {...(holdsControls ? cardReading.card : { role: 'button' })}
      aria-label={props['aria-label']}
      onPress={onPress}
      style={[styles.card, style]}
    >
      {content}
    </Pressable>
  )
}

/** A faint amber light from the left over the whole parent. */
export const CardSurfaceGradient = () => <GradientView {...sheen} style={styles.sheen} />

const sheen = {
  colors: ['rgba(202,156,85,0.022)', 'rgba(202,156,85,0.006)', 'rgba(202,156,85,0)'],
  locations: [0, 0.48, 1],
  start: { x: 0, y: 0.5 },
  end: { x: 1, y: 0.5 },
}

const lamplight = { colors: ['rgba(222,179,101,0.03)', 'rgba(222,179,101,0.17)'] }

const styles = StyleSheet.create({
  card: {
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: darkColors.cardLine,
    borderRadius: radii.lg,
    backgroundColor: darkColors.cardPrimary,
  },
  lit: { borderColor: 'rgba(222,179,101,0.24)' },
  sheen: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
})
