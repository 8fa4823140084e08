/*
 * Draws the card at the top of the garden's management: name, role, place, code and time zone,
 * with three figures beneath. The garden's own data come from the store, but the device counts are
 * passed in by the caller, which has worked them out already. Unknown numbers stay null all the
 * way down to the figure, which shows a dash for them.
 */
import { MapPinIcon } from 'phosphor-react-native/src/icons/MapPin'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden } from '../../state/garden'
import { Badge, darkColors, GlassCard, Rings, radii, StatusDot, Text } from '../../ui'
import { useAreAreasKnown } from './use-are-areas-known'

type YardOverviewProps = {
  /** Null while they are unknown. */
  deviceCount: number | null
  /**
   * Null as well while the areas are unknown, even if the devices are known; 0 means that none is
   * left to assign.
   */
  unassignedCount: number | null
}

/**
 * The number of areas is checked here, as an empty list could also mean that they aren't loaded.
 * The figure for unassigned devices is marked open only above zero: Boolean() makes both null and
 * 0 false.
 */
export function YardOverview({ deviceCount, unassignedCount }: YardOverviewProps) {
  const t = useTx()
  const { name, role, location, yardCode: code, timezone, areas } = useGarden((garden) => garden.activeYard)
  const areAreasKnown = useAreAreasKnown()
  return (
    <GlassCard flat style={styles.card}>
      <Rings style={StyleSheet.absoluteFill} />
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text kind="headline" maxFontSizeMultiplier={1.5} numberOfLines={3} style={styles.name}>
            {name}
          </Text>
          <Badge label={t(`roles.${role}`)} />
        </View>
        {location ? (
          <View style={styles.place}>
            <MapPinIcon size={13} color={darkColors.muted} />
            <Text style={styles.shrinking}>{location}</Text>
          </View>
        ) : null}
        <Text kind="detail">{t('yards.codeTimezone', { code, timezone })}</Text>
      </View>
      <View style={styles.figures}>
        <Figure value={areAreasKnown ? areas.length : null} label={t('yards.areasStat')} />
        <Figure value={deviceCount} label={t('yards.logicalDevices')} />
        <Figure value={unassignedCount} label={t('areas.unassigned')} isOpen={Boolean(unassignedCount)} />
      </View>
    </GlassCard>
  )
}

/**
 * Only null becomes a dash; a 0 is shown as 0, which "||" in place of "??" would hide. An open
 * figure gets the amber colour and a dot.
 */
const Figure = (props: { value: number | null; label: string; isOpen?: boolean }) => (
  <View style={styles.figure}>
    <View style={styles.count}>
      <Text kind="title" color={props.isOpen ? 'amberText' : 'text'} style={styles.value}>
        {props.value ?? '–'}
      </Text>
      {props.isOpen && <StatusDot size={6} />}
    </View>
    <Text kind="detail">{props.label}</Text>
  </View>
)

/**
 * The figures share a row and wrap if their content needs more room. In a row 300 wide, three take
 * at least 84 each plus two gaps of 8, so 268, and grow into the rest.
 */
const styles = StyleSheet.create({
  card: { gap: 14, padding: 14 },
  texts: { gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
  name: { flexShrink: 1, minWidth: 0 },
  place: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  shrinking: { flexShrink: 1 },
  figures: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  figure: {
    flexGrow: 1,
    minWidth: '28%',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  count: { flexDirection: 'row', alignItems: 'center', gap: 7 },
  value: { fontVariant: ['tabular-nums'] },
})
