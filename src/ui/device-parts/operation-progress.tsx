// The app doesn't use this yet.

import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { StatusDot } from '../status-dot'
import { Text } from '../text'
import { darkColors, radii } from '../theme'

/** Says that a device is still to confirm something. */
export function OperationProgress({ label }: { label?: string }) {
  const t = useTx()
  // Serves as the visible text and as the label, because `accessible` makes the bar a single
  // element for screen readers. Only a missing label falls back to the default.
  const text = label ?? t('connection.confirming')
  return (
    <View role="progressbar" accessible aria-label={text} style={styles.bar}>
      <StatusDot size={6} />
      <Text kind="detail" color="amberText" style={styles.shrinking}>
        {text}
      </Text>
    </View>
  )
}

/**
 * `flex-start` keeps the bar as wide as its content instead of stretching it across a column.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 7,
    minHeight: 28,
    paddingHorizontal: 10,
    borderRadius: radii.pill,
    backgroundColor: darkColors.amberSoft,
  },
  shrinking: { flexShrink: 1 },
})
