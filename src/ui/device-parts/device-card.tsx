/*
 * Lays out a device as a card: its picture, then its texts, then an optional control that wraps
 * below them when there is no room. `GlassCard` makes the whole card pressable if there is an
 * `onPress`, and a plain view otherwise. A pressable card with a control inside can't be read as a
 * single button, so the parts of `cardReading` are shared out: `GlassCard` puts one on the card,
 * and this code puts the others on the texts and the name.
 */
import type { ReactNode } from 'react'
import { type ImageSourcePropType, StyleSheet, View } from 'react-native'
import { cardReading } from '../../platform/views/card-reading'
import { GlassCard } from '../card'
import type { Icon } from '../icons'
import { Picture } from '../picture'
import { Text } from '../text'
import { darkColors } from '../theme'

type DeviceCardProps = {
  name: string
  /** The kind of device, in a word. */
  badge?: string
  picture: ImageSourcePropType
  /** What is off stands in the dark. */
  isLit?: boolean
  /** How the device is doing, such as its `DeviceConnectionBadge`. */
  status?: ReactNode
  /**
   * Cut after five lines. If it ends with the badge's text, as `Floor lamp` does with `lamp`,
   * screen readers skip the badge. The comparison minds upper and lower case.
   */
  detail: string
  detailIcon?: Icon
  /** The one button at the right. */
  control?: ReactNode
  onPress?: () => void
}

/** A device in a list. */
export function DeviceCard(props: DeviceCardProps) {
  const { name, badge, picture, isLit, status, detail, detailIcon: DetailIcon, control, onPress } = props
  // The same condition under which `GlassCard` uses `cardReading.card`; if the two differed, the
  // card and its texts would get parts that don't belong together. Spreading undefined adds no
  // props, so other cards need no second layout.
  const reading = onPress && control ? cardReading : undefined
  return (
    <GlassCard flat holdsControls={Boolean(control)} onPress={onPress} style={styles.card}>
      <Picture source={picture} isLit={isLit} shade="intoCard" style={styles.picture} />
      <View style={styles.beside}>
        <View {...reading?.texts} style={styles.texts}>
          <View style={styles.title}>
            <Text
              {...reading?.name}
              kind="name"
              maxFontSizeMultiplier={1.5}
              numberOfLines={1}
              style={styles.shrinking}
            >
              {name}
            </Text>
            {badge ? (
              // Where the detail names the kind, too, it is said once.
              <Text kind="badge" aria-hidden={detail.endsWith(badge)} style={styles.badge}>
                {badge}
              </Text>
            ) : null}
          </View>
          {status}
          <View style={styles.detail}>
            {DetailIcon && <DetailIcon size={13} color={darkColors.muted} />}
            <Text kind="detail" numberOfLines={5} style={styles.shrinking}>
              {detail}
            </Text>
          </View>
        </View>
        {control ? <View style={styles.control}>{control}</View> : null}
      </View>
    </GlassCard>
  )
}

/**
 * The card has padding only at the right, so that the picture can reach the other edges, and
 * `stretch` lets the picture grow with the texts.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', minHeight: 96, paddingRight: 12 },
  picture: { width: '26%', alignSelf: 'stretch' },
  // With large text a control that has words goes below.
  beside: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  texts: {
    flexGrow: 1,
    flexBasis: 100,
    gap: 5,
    paddingVertical: 10,
    marginLeft: 6,
    marginRight: 10,
  },
  control: { flexShrink: 0, marginLeft: 'auto', paddingVertical: 8 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 7 },
  shrinking: { flexShrink: 1 },
  badge: {
    flexShrink: 0,
    paddingHorizontal: 6,
    paddingVertical: 1,
    borderRadius: 5,
    overflow: 'hidden',
    backgroundColor: 'rgba(160,171,180,0.12)',
  },
  detail: { flexDirection: 'row', alignItems: 'center', gap: 5 },
})
