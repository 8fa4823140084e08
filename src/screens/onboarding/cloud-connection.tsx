import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { StyleSheet, Text, View } from 'react-native'
import type { LightStripCandidate } from '../../cloud'
import { useTx } from '../../i18n'
import { darkColors } from '../../ui'

/** Whether the cloud reaches a device that was looked up. */
export function CloudConnection({ status }: { status: LightStripCandidate['connectionStatus'] }) {
  const t = useTx()
  return (
    <View style={styles.status}>
      {status === 'online' && <WifiHighIcon size={16} color={darkColors.success} />}
      <Text style={styles.text}>{t(`management.cloudConnection.${status}`)}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: 6, maxWidth: 112 },
  text: { flexShrink: 1, fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
})
