/*
 * Gives the cards one frame, with a heading line that can end in tools and the content below it,
 * and the icon button made for that line.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { darkColors, GlassCard, type Icon, Pressable, Text } from '../../../ui'

type DiyCardProps = {
  title: string
  /** At the end of the title's line. */
  tools?: ReactNode
  children: ReactNode
}

export const DiyCard = ({ title, tools, children }: DiyCardProps) => (
  <GlassCard flat style={styles.card}>
    <View style={styles.titleLine}>
      <Text kind="name" role="heading" maxFontSizeMultiplier={1.5} style={styles.title}>
        {title}
      </Text>
      {tools}
    </View>
    {children}
  </GlassCard>
)

type ToolProps = {
  icon: Icon
  label: string
  disabled?: boolean
  isOn?: boolean
  onPress: () => void
}

/**
 * The button has no text, so `label` is what a screen reader says. The icon of 20 with a `hitSlop`
 * of 12 on each side makes 44 to touch.
 */
export const Tool = ({ icon: ToolIcon, label, disabled = false, isOn = false, onPress }: ToolProps) => (
  <Pressable
    role="button"
    aria-label={label}
    disabled={disabled}
    hitSlop={12}
    onPress={onPress}
    style={disabled && styles.disabled}
  >
    <ToolIcon size={20} color={isOn ? darkColors.amberText : darkColors.mutedStrong} />
  </Pressable>
)

/**
 * The `gap` of 24 in `titleLine` is twice the `hitSlop` of a tool, so tools side by side in that
 * line don't take each other's touches.
 */
const styles = StyleSheet.create({
  card: { gap: 10, padding: 14 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: 24 },
  title: { flex: 1 },
  disabled: { opacity: 0.42 },
})
