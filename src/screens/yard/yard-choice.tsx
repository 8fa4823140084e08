import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { HouseLineIcon } from 'phosphor-react-native/src/icons/HouseLine'
import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden, type YardWorkspace } from '../../state/garden'
import { Badge, darkColors, Pressable, radii } from '../../ui'
import { useGardenDevices } from './use-garden-devices'

type YardChoiceProps = { yard: YardWorkspace; isChosen: boolean; onPress: () => void }

export function YardChoice({ yard, isChosen, onPress }: YardChoiceProps) {
  const t = useTx()
  const isOpen = useGarden((garden) => garden.activeYardId === yard.id)
  const place = [yard.location, yard.timezone].filter(Boolean).join(' · ')
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      onPress={onPress}
      style={({ pressed }) => [styles.row, isChosen && styles.chosen, pressed && styles.pressed]}
    >
      <HouseLineIcon size={20} color={isChosen ? darkColors.amberText : darkColors.muted} />
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text style={styles.name}>{yard.name}</Text>
          <Text style={styles.detail}>{t(`roles.${yard.role}`)}</Text>
          {yard.handoverProtection && <Badge label={t('protection.active')} />}
        </View>
        <Text style={styles.detail}>{place}</Text>
        {isOpen && <Figures areas={yard.areas.length} />}
      </View>
      {isChosen ? (
        <CheckIcon size={18} weight="bold" color={darkColors.amberText} />
      ) : (
        <CaretRightIcon size={18} color={darkColors.muted} />
      )}
    </Pressable>
  )
}

/** Of the open garden: nobody knows what stands in the others until they are opened. */
function Figures({ areas }: { areas: number }) {
  const t = useTx()
  const devices = useGardenDevices()
  if (!devices) return null
  return <Text style={styles.detail}>{t('yards.entriesMeta', { entries: devices.length, areas })}</Text>
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 64,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
    outlineOffset: -3,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
  pressed: { opacity: 0.72 },
  texts: { flex: 1, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  name: { flexShrink: 1, fontSize: 15, lineHeight: 22, fontWeight: '600', color: darkColors.text },
  detail: { fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
})
