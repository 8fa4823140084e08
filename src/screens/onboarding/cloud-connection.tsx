/*
 * Puts the connection status of a looked-up device into words, with a Wi-Fi icon beside them when
 * it is online. The status is part of the text key, so a new status needs a text under
 * `management.cloudConnection`.
 */
import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { StyleSheet, View } from 'react-native'
import type { LightStripCandidate } from '../../cloud'
import { useTx } from '../../i18n'
import { darkColors, Text } from '../../ui'

/** Whether the cloud reaches a device that was looked up. */
export function CloudConnection({ status }: { status: LightStripCandidate['connectionStatus'] }) {
  const t = useTx()
  return (
    <View style={styles.status}>
      {status === 'online' && <WifiHighIcon size={16} color={darkColors.success} />}
      <Text kind="detail" style={styles.shrinking}>
        {t(`management.cloudConnection.${status}`)}
      </Text>
    </View>
  )
}

/**
 * The width is capped, and the text may shrink within it, so long words wrap beside the icon.
 */
const styles = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: 6, maxWidth: 112 },
  shrinking: { flexShrink: 1 },
})
