/*
 * Draws one channel as a pressable tile and leaves the reaction to a press to its parent. Whether
 * the channel is configured decides the colours, the icon and both texts: a configured one shows
 * its name, area and mode, any other an invitation to set it up.
 */
import { DoorIcon } from 'phosphor-react-native/src/icons/Door'
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { YardChannel } from '../../../state/garden'
import { darkColors, type Icon, Pressable, radii, Text } from '../../../ui'
import { areaWord } from '../../channel-words'

export function ChannelTile({ channel, onPress }: { channel: YardChannel; onPress: () => void }) {
  const t = useTx()
  const { id, configured, name, type, area, mode } = channel
  // A type without an icon of its own gets the door. An unconfigured channel gets the plus,
  // whatever type it holds.
  const TileIcon = configured ? (typeIcons[type] ?? DoorIcon) : PlusIcon
  // Every mode other than '保持' gets the short word for pulse.
  const modeWord = t(mode === '保持' ? 'management.holdShort' : 'management.pulseShort')

  return (
    <Pressable role="button" onPress={onPress} style={[styles.tile, configured && styles.configured]}>
      <View style={styles.top}>
        <Text kind="label" isStrong>{`CH${id}`}</Text>
        <TileIcon size={16} color={configured ? darkColors.amberText : darkColors.muted} />
      </View>
      <View>
        <Text
          kind="label"
          isStrong
          color={configured ? 'text' : 'mutedStrong'}
          maxFontSizeMultiplier={1.1}
          numberOfLines={2}
        >
          {configured ? name : t('management.unconfiguredShort')}
        </Text>
        <Text kind="detail" maxFontSizeMultiplier={1.1} numberOfLines={3}>
          {configured ? `${areaWord(area, t)} · ${modeWord}` : t('management.tapToSet')}
        </Text>
      </View>
    </Pressable>
  )
}

/**
 * Partial, so a lookup may give undefined and needs the fallback above.
 */
const typeIcons: Partial<Record<YardChannel['type'], Icon>> = { 喷泉: DropIcon, 灌溉: PlantIcon }

/**
 * At most three tiles fit a row: three take 90% plus the gaps, four would take 120%. With gaps of
 * 8, the least width for three is 3 × 88 + 16 = 280; a narrower row holds fewer.
 */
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
  top: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
})
