import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { StyleSheet, Text } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, Pressable } from '../../../ui'

type RecordDayHeaderProps = { dateKey: string; count: number; isCollapsed: boolean; onPress: () => void }

export function RecordDayHeader({ dateKey, count, isCollapsed, onPress }: RecordDayHeaderProps) {
  const t = useTx()
  const Caret = isCollapsed ? CaretRightIcon : CaretDownIcon
  return (
    <Pressable
      role="button"
      aria-expanded={!isCollapsed}
      onPress={onPress}
      style={({ pressed }) => [styles.header, pressed && styles.pressed]}
    >
      <Caret size={16} color={darkColors.mutedStrong} />
      <Text style={styles.date}>{dateKey}</Text>
      <Text style={styles.count}>{t('tidro.records.count', { count })}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44, marginTop: 6 },
  pressed: { opacity: 0.72 },
  date: {
    flex: 1,
    fontSize: 13,
    lineHeight: 20,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
    color: darkColors.text,
  },
  count: { fontSize: 12, lineHeight: 18, color: darkColors.mutedStrong },
})
