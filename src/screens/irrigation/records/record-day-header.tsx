/*
 * Draws the heading of one day in the record list, with its date and number of records; the parent
 * keeps the folded state and changes it on a press.
 */
import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { StyleSheet } from 'react-native'
import { formatDate, useTx } from '../../../i18n'
import { darkColors, Pressable, Text } from '../../../ui'

type RecordDayHeaderProps = { dateKey: string; count: number; isCollapsed: boolean; onPress: () => void }

export function RecordDayHeader({ dateKey, count, isCollapsed, onPress }: RecordDayHeaderProps) {
  const t = useTx()
  // The caret shows the present state: right for a folded day, down for an open one.
  const Caret = isCollapsed ? CaretRightIcon : CaretDownIcon
  return (
    <Pressable role="button" aria-expanded={!isCollapsed} onPress={onPress} style={styles.header}>
      <Caret size={16} color={darkColors.mutedStrong} />
      <Text isStrong color="text" style={styles.date}>
        {formatDate(dateKey)}
      </Text>
      <Text kind="label">{t('tidro.records.count', { count })}</Text>
    </Pressable>
  )
}

/**
 * The date takes all the spare width, which pushes the count to the right edge.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44, marginTop: 6 },
  date: { flex: 1, fontVariant: ['tabular-nums'] },
})
