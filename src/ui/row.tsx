import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import type { ReactNode } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { Pressable } from '../platform/views/pressable'
import type { Icon } from './icons'
import { rowStyles } from './row-styles'
import { darkColors } from './theme'

type RowProps = {
  icon?: Icon
  title: string
  subtitle?: string
  value?: string
  onPress?: () => void
  /** At the right end, in place of the caret. Screen readers meet it apart from the row. */
  right?: ReactNode
  danger?: boolean
  disabled?: boolean
  /** What screen readers say in place of the texts. */
  'aria-label'?: string
}

export function Row(props: RowProps) {
  const { icon: RowIcon, title, subtitle, value, onPress, right, danger = false, disabled = false } = props
  const caret = onPress && <CaretRightIcon size={18} color={darkColors.muted} />
  const content = (
    <>
      {RowIcon && (
        <View style={rowStyles.tile}>
          <RowIcon size={20} color={danger ? darkColors.danger : darkColors.amberText} />
        </View>
      )}
      <View style={styles.texts}>
        <View style={styles.titleLine}>
          <Text
            role={onPress && right ? 'button' : undefined}
            style={[styles.title, danger && styles.danger]}
          >
            {title}
          </Text>
          {value ? <Text style={styles.value}>{value}</Text> : null}
        </View>
        {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
      </View>
      {right || caret}
    </>
  )
  if (!onPress) {
    return (
      <View accessible={!right} style={rowStyles.row}>
        {content}
      </View>
    )
  }

  return (
    <Pressable
      accessible={!right}
      role={right ? undefined : 'button'}
      aria-label={props['aria-label']}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [rowStyles.row, pressed && rowStyles.pressed, disabled && rowStyles.disabled]}
    >
      {content}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  texts: { flexGrow: 1, flexBasis: 100, gap: 2 },
  // A value that finds no room beside the title goes below it.
  titleLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  title: {
    flexGrow: 1,
    flexShrink: 1,
    minWidth: 0,
    fontSize: 13,
    lineHeight: 19,
    fontWeight: '600',
    color: darkColors.text,
  },
  danger: { color: darkColors.danger },
  subtitle: { fontSize: 10, lineHeight: 15, color: darkColors.mutedStrong },
  value: { flexShrink: 1, minWidth: 0, fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
})
