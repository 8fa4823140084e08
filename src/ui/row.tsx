import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import type { ReactNode } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { Pressable } from '../platform/pressable'
import type { Icon } from './icons'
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
        <View style={styles.tile}>
          <RowIcon size={20} color={danger ? darkColors.danger : darkColors.amberText} />
        </View>
      )}
      <View style={styles.texts}>
        <View style={styles.titleLine}>
          <Text style={[styles.title, danger && styles.danger]}>{title}</Text>
          {value ? <Text style={styles.value}>{value}</Text> : null}
        </View>
        {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
      </View>
      {right || caret}
    </>
  )
  if (!onPress) return <View style={styles.row}>{content}</View>

  return (
    <Pressable
      accessible={!right}
      role={right ? undefined : 'button'}
      aria-label={props['aria-label']}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed, disabled && styles.disabled]}
    >
      {content}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  // With large text a wide control goes below.
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    justifyContent: 'flex-end',
    gap: 11,
    minHeight: 59,
    paddingVertical: 9,
    paddingHorizontal: 14,
    borderBottomWidth: StyleSheet.hairlineWidth,
    // The last line of a card falls into the card's own border.
    marginBottom: -StyleSheet.hairlineWidth,
    borderBottomColor: darkColors.lineStrong,
    // Far enough inside that a card's round corners cut nothing off the keyboard's focus ring.
    outlineOffset: -7,
  },
  pressed: { opacity: 0.72 },
  disabled: { opacity: 0.42 },
  tile: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: 'rgba(222,179,101,0.07)',
  },
  texts: { flexGrow: 1, flexShrink: 1, flexBasis: 100, gap: 2 },
  // A value that finds no room beside the title goes below it.
  titleLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  title: {
    flexGrow: 1,
    flexShrink: 1,
    fontSize: 13,
    lineHeight: 19,
    fontWeight: '600',
    color: darkColors.text,
  },
  danger: { color: darkColors.danger },
  subtitle: { fontSize: 10, lineHeight: 15, color: darkColors.muted },
  value: { flexShrink: 1, fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
})
