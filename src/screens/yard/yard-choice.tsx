/*
 * Draws one garden as a radio row in a list of gardens, with its place, the user's role and a
 * badge for handover protection. Which row is chosen is the caller's business; which garden is
 * open comes from the store, and only that one also shows its figures.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { HouseLineIcon } from 'phosphor-react-native/src/icons/HouseLine'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden, type YardWorkspace } from '../../state/garden'
import { Badge, darkColors, Pressable, radii, Text } from '../../ui'
import { useGardenDevices } from './use-garden-devices'

type YardChoiceProps = { yard: YardWorkspace; isChosen: boolean; onPress: () => void }

export function YardChoice({ yard, isChosen, onPress }: YardChoiceProps) {
  const t = useTx()
  // Open and chosen can differ: a row may be chosen while another garden is still the active one.
  const isOpen = useGarden((garden) => garden.activeYardId === yard.id)
  // Empty parts are dropped first, so a garden without an address shows only its time zone, with
  // no separator in front.
  const place = [yard.location, yard.timezone].filter(Boolean).join(' · ')
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      onPress={onPress}
      style={[styles.row, isChosen && styles.chosen]}
    >
      <HouseLineIcon size={20} color={isChosen ? darkColors.amberText : darkColors.muted} />
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text kind="name" style={styles.shrinking}>
            {yard.name}
          </Text>
          <Text kind="detail">{t(`roles.${yard.role}`)}</Text>
          {yard.handoverProtection && <Badge label={t('protection.active')} />}
        </View>
        <Text kind="detail">{place}</Text>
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
  // The whole line waits for the devices, although the number of areas is already at hand.
  if (!devices) return null
  return <Text kind="detail">{t('yards.entriesMeta', { entries: devices.length, areas })}</Text>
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
  texts: { flex: 1, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  shrinking: { flexShrink: 1 },
})
