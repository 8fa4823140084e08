/*
 * Lists the ready-made colour schemes, each as a row with its name and its colours, and hands over
 * the whole sequence when a row is tapped. The sheet has no state: the parent decides through
 * `visible` when it is there.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { RecipeColor } from '../../../light-protocol'
import { BottomSheet, darkColors, Pressable, radii, Text } from '../../../ui'
import { previewColor } from '../effect-preview-cells'
import { colorSchemes, schemeColors } from './color-sequence'

type PaletteSheetProps = {
  visible: boolean
  onClose: () => void
  /**
   * A choice does not call `onClose`, so the receiver has to hide the sheet itself if it should
   * go.
   */
  onChoose: (colors: RecipeColor[]) => void
}

export function PaletteSheet({ visible, onClose, onChoose }: PaletteSheetProps) {
  const t = useTx()
  return (
    <BottomSheet
      visible={visible}
      scrollable
      title={t('light.diy.recommendedColors')}
      subtitle={t('light.diy.recommendedColorsHint')}
      onClose={onClose}
    >
      {colorSchemes.map((scheme) => {
        // The same array is drawn and handed on, so the user gets just the colours seen in the
        // row. They are keyed by `value1`, which must therefore differ within a scheme.
        const colors = schemeColors(scheme)
        return (
          <Pressable key={scheme.id} role="button" onPress={() => onChoose(colors)} style={styles.row}>
            <Text isStrong color="text" style={styles.name}>
              {t(`light.diy.colorSchemes.${scheme.id}`)}
            </Text>
            <View style={styles.colors}>
              {colors.map((color) => (
                <View key={color.value1} style={[styles.color, { backgroundColor: previewColor(color) }]} />
              ))}
            </View>
          </Pressable>
        )
      })}
    </BottomSheet>
  )
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    gap: 12,
    minHeight: 52,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
    outlineOffset: -3,
  },
  name: { flexGrow: 1 },
  colors: { flexDirection: 'row', gap: 6 },
  color: { width: 22, height: 22, borderRadius: 11 },
})
