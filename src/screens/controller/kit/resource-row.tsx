/*
 * Draws one row of a list: an icon, the texts and a pair of power buttons. Pressing the card opens
 * the entry, while the buttons report on or off through a callback of their own. The row keeps no
 * state, so what it shows changes only when its parent passes something else.
 */
import type { ReactNode } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { cardReading } from '../../../platform/views/card-reading'
import type { MultiChannelLamp } from '../../../state/lamps'
import { Badge, darkColors, GlassCard, GroupIcon, LightingDeviceIcon, PowerPair, Text } from '../../../ui'
import { PREVIEW_ROW_PADDING_X, PREVIEW_ROW_PADDING_Y } from './spacing'

/**
 * `isOn` only changes the icon of a lamp. Left out it counts as false, so a lamp whose power is
 * unknown looks like one that is off, and a group looks the same either way.
 */
type ResourceRowProps = {
  /** A lamp's type, or a group. */
  kind: 'group' | MultiChannelLamp['type']
  title: string
  badge?: string
  meta: string
  /** A lamp that is known to be on. */
  isOn?: boolean
  status?: ReactNode
  /**
   * Locks the power buttons only. The card still opens where `onOpen` is given.
   */
  disabled: boolean
  /** None where there is nothing to open. */
  onOpen?: () => void
  onPower: (on: boolean) => void
}

/** A lamp or a group of lamps in a controller's list. */
export function ResourceRow({ kind, title, meta, isOn = false, status, ...props }: ResourceRowProps) {
  // The texts ask for 80 points times the font scale, so 160 at scale 2. Once that and the buttons
  // no longer fit side by side, the row wraps.
  const { fontScale } = useWindowDimensions()
  return (
    <GlassCard flat holdsControls onPress={props.onOpen} style={styles.row}>
      {kind === 'group' ? (
        <GroupIcon size={22} />
      ) : (
        <LightingDeviceIcon
          type={kind}
          size={22}
          weight={isOn ? 'fill' : 'regular'}
          color={isOn ? darkColors.amberBright : darkColors.muted}
        />
      )}
      <View {...(props.onOpen && cardReading.texts)} style={[styles.texts, { flexBasis: 80 * fontScale }]}>
        <View style={styles.name}>
          <Text
            {...(props.onOpen && cardReading.name)}
            kind="name"
            numberOfLines={1}
            style={styles.shrinking}
          >
            {title}
          </Text>
          {props.badge && <Badge label={props.badge} />}
        </View>
        <Text kind="detail" numberOfLines={1}>
          {meta}
        </Text>
        {status}
      </View>
      <View style={styles.end}>
        <PowerPair name={title} disabled={props.disabled} onChange={props.onPower} />
      </View>
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    paddingVertical: PREVIEW_ROW_PADDING_Y,
    paddingHorizontal: PREVIEW_ROW_PADDING_X,
  },
  // With large text the buttons go below.
  texts: { flexGrow: 1, maxWidth: '100%' },
  end: { marginLeft: 'auto' },
  name: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  shrinking: { flexShrink: 1 },
})
