import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, GlassCard } from '../../../ui'

/** The way to the controller that needs no hardware. */
export function ControllerStripPreviewCard({ onOpen }: { onOpen: () => void }) {
  const t = useTx()
  return (
    <GlassCard flat onPress={onOpen} style={styles.card}>
      <SquaresFourIcon size={22} color={darkColors.amberText} />
      <View style={styles.texts}>
        <Text style={styles.title}>{t('mcl.stripPreviewEntry')}</Text>
        <Text style={styles.hint}>{t('mcl.stripPreviewEntryHint')}</Text>
      </View>
      <CaretRightIcon size={18} color={darkColors.muted} />
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14, marginBottom: 6, borderWidth: 0 },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: 15, lineHeight: 22, fontWeight: '600', color: darkColors.text },
  hint: { fontSize: 12, lineHeight: 18, color: darkColors.mutedStrong },
})
