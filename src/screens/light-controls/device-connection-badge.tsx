// The app doesn't use this yet.

import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { darkColors, radii, Text } from '../../ui'

/**
 * The keys are the states a caller may pass, since `DeviceConnectionState` is taken from them: a
 * new entry here is a new state, and the type lets no state through that has no text.
 */
const texts = {
  connecting: 'connection.connecting',
  ready: 'connection.bleConnected',
  reconnecting: 'connection.reconnecting',
  disconnected: 'connection.bleDisconnected',
  error: 'connection.failed',
} as const

export type DeviceConnectionState = keyof typeof texts

/** How a light's Bluetooth connection fares. */
export function DeviceConnectionBadge({ state }: { state: DeviceConnectionState }) {
  const t = useTx()
  const text = t(texts[state])
  // Only `ready` changes the colours. A failure looks the same as connecting or disconnected, so
  // the text has to tell them apart.
  const isReady = state === 'ready'

  // `accessible` with a label makes the dot and the text one item for a screen reader.
  return (
    <View accessible aria-label={text} style={[styles.pill, isReady && styles.readyPill]}>
      <View style={[styles.dot, isReady && styles.readyDot]} />
      <Text kind="badge" color={isReady ? 'success' : 'mutedStrong'} style={styles.shrinking}>
        {text}
      </Text>
    </View>
  )
}

const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    minHeight: 25,
    paddingHorizontal: 9,
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  readyPill: { backgroundColor: 'rgba(117,197,138,0.12)' },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: darkColors.muted },
  readyDot: { backgroundColor: darkColors.success },
  shrinking: { flexShrink: 1 },
})
