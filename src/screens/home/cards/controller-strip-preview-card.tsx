// The app doesn't use this yet.

import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { PREVIEW_MULTI_CHANNEL_LIGHT_ID } from '../../../state/preview'
import { darkColors, GlassCard, Text } from '../../../ui'
import { useAppNavigation } from '../../navigation'

/** The way to the controller that needs no hardware. */
export function ControllerStripPreview() {
  const navigation = useAppNavigation()
  // The device id is a fixed constant, not one looked up among the account's controllers, so this
  // way in works with an empty controller list. The screen it leads to is the one that
  // ControllerCard opens for real controllers.
  const open = () =>
    navigation.navigate('MultiChannelLightDevice', { deviceId: PREVIEW_MULTI_CHANNEL_LIGHT_ID })
  return <ControllerStripPreviewCard onOpen={open} />
}

/**
 * Kept apart from navigation: it only gets a callback and can be drawn without a navigator around
 * it.
 */
function ControllerStripPreviewCard({ onOpen }: { onOpen: () => void }) {
  const t = useTx()
  return (
    <GlassCard flat onPress={onOpen} style={styles.card}>
      <SquaresFourIcon size={22} color={darkColors.amberText} />
      <View style={styles.texts}>
        <Text kind="name">{t('mcl.stripPreviewEntry')}</Text>
        <Text kind="label">{t('mcl.stripPreviewEntryHint')}</Text>
      </View>
      <CaretRightIcon size={18} color={darkColors.muted} />
    </GlassCard>
  )
}

/**
 * The flex of the texts takes the width that both icons leave over, which holds the caret at the
 * right edge.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14, marginBottom: 6, borderWidth: 0 },
  texts: { flex: 1, gap: 2 },
})
