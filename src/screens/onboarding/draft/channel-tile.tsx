import { DoorIcon } from 'phosphor-react-native/src/icons/Door'
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { YardChannel } from '../../../state/garden'
import { darkColors, type Icon, Pressable, radii } from '../../../ui'
import { areaWord } from '../../channel-words'

export function ChannelTile({ channel, onPress }: { channel: YardChannel; onPress: () => void }) {
  const t = useTx()
  const { id, configured, name, type, area, mode } = channel
  const TileIcon = configured ? (typeIcons[type] ?? DoorIcon) : PlusIcon
  const modeWord = t(mode === '保持' ? 'management.holdShort' : 'management.pulseShort')

  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.tile, configured && styles.configured, pressed && styles.pressed]}
    >
      <View style={styles.top}>
        <Text style={styles.number}>{`CH${id}`}</Text>
        <TileIcon size={16} color={configured ? darkColors.amberText : darkColors.muted} />
      </View>
      <View>
        <Text
          maxFontSizeMultiplier={1.1}
          numberOfLines={2}
          style={[styles.name, !configured && styles.quiet]}
        >
          {configured ? name : t('management.unconfiguredShort')}
        </Text>
        <Text maxFontSizeMultiplier={1.1} numberOfLines={3} style={styles.detail}>
          {configured ? `${areaWord(area, t)} · ${modeWord}` : t('management.tapToSet')}
        </Text>
      </View>
    </Pressable>
  )
}

const typeIcons: Partial<Record<YardChannel['type'], Icon>> = { 喷泉: DropIcon, 灌溉: PlantIcon }

const styles = StyleSheet.create({
  tile: {
    flexGrow: 1,
    flexBasis: '30%',
    minWidth: 88,
    justifyContent: 'space-between',
    gap: 8,
    minHeight: 96,
    padding: 8,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardPrimary,
  },
  configured: { backgroundColor: darkColors.amberSoft },
  pressed: { opacity: 0.72 },
  top: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  number: { fontSize: 12, lineHeight: 18, fontWeight: '600', color: darkColors.mutedStrong },
  name: { fontSize: 12, lineHeight: 18, fontWeight: '600', color: darkColors.text },
  quiet: { color: darkColors.mutedStrong },
  detail: { fontSize: 11, lineHeight: 16, color: darkColors.mutedStrong },
})
