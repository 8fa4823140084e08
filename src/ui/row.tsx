import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { cardReading } from '../platform/views/card-reading'
import type { Icon } from './icons'
import { Pressable } from './pressable'
import { rowStyles } from './row-styles'
import { Text } from './text'
import { darkColors } from './theme'
import { withFacts } from './with-facts'

type RowProps = {
  icon?: Icon
  title: string
  subtitle?: string
  value?: string
  onPress?: () => void
  /** At the right end, in place of the caret. Screen readers meet it apart from the row. */
  right?: ReactNode
  /** What stands at the right end says the texts, too. */
  isSaidByControl?: boolean
  danger?: boolean
  disabled?: boolean
  /** What screen readers say in place of the title. */
  'aria-label'?: string
}

export function Row(props: RowProps) {
  const { icon: RowIcon, title, subtitle, value, onPress, right, danger = false, disabled = false } = props
  const { isSaidByControl = false, 'aria-label': label } = props
  const reading = onPress && right ? cardReading : undefined
  const nameColor = danger ? 'danger' : 'text'
  const caret = onPress && (
    <CaretRightIcon size={18} color={darkColors.muted} style={disabled && rowStyles.disabled} />
  )
  const content = (
    <>
      {RowIcon && (
        <View style={[rowStyles.tile, disabled && rowStyles.disabled]}>
          <RowIcon size={20} color={danger ? darkColors.danger : darkColors.amberText} />
        </View>
      )}
      <View
        accessible={Boolean(right) && !onPress && !isSaidByControl}
        aria-hidden={isSaidByControl}
        {...reading?.texts}
        style={styles.texts}
      >
        <View style={styles.titleLine}>
          <Text
            {...reading?.name}
            isStrong
            // What a disabled row tells, or why it can't be pressed, stays readable.
            color={disabled ? 'mutedStrong' : nameColor}
            style={styles.title}
          >
            {title}
          </Text>
          {value ? (
            <Text kind="detail" style={styles.value}>
              {value}
            </Text>
          ) : null}
        </View>
        {subtitle ? <Text kind="badge">{subtitle}</Text> : null}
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
      {...(reading ? reading.card : { role: 'button' })}
      aria-label={label && withFacts(label, value, subtitle)}
      disabled={disabled}
      onPress={onPress}
      style={rowStyles.row}
    >
      {content}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  texts: { flexGrow: 1, flexBasis: 100, gap: 2 },
  // A value that finds no room beside the title goes below it.
  titleLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  title: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  value: { flexShrink: 1, minWidth: 0 },
})
