/*
 * Shows a controller's channels as a row of cards that scrolls sideways, each with a name, a power
 * status and a power button. The rail keeps no state: for each card it asks the caller whether the
 * channel may be switched and whether a switch is pending. A press travels back up through
 * `onToggle` with the channel's id.
 */
import { FlatList, StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { channelPowerState, type LampChannel, powerStatusLabel } from '../../../state/lamps'
import { DevicePowerButton, GlassCard, LargeSectionHeader, Text } from '../../../ui'
import { PREVIEW_PAGE_PADDING, PREVIEW_ROW_PADDING_X, PREVIEW_ROW_PADDING_Y } from '../kit'

/**
 * The functions take the channel's `id`, which can differ from the number that its card shows.
 */
type ZoneRailProps = {
  channels: readonly LampChannel[]
  canSwitch: (channelId: number) => boolean
  isSwitching: (channelId: number) => boolean
  onToggle: (channelId: number) => void
}

/** The controller's outputs, side by side. */
export function ZoneRail({ channels, canSwitch, isSwitching, onToggle }: ZoneRailProps) {
  const t = useTx()
  return (
    <View style={styles.section}>
      <View style={styles.header}>
        <LargeSectionHeader label={t('mcl.zones')} />
        <Text kind="detail">{t('mcl.zoneCount', { count: channels.length })}</Text>
      </View>
      <FlatList
        horizontal
        data={channels}
        keyExtractor={({ id }) => String(id)}
        renderItem={({ item }) => (
          <Zone
            channel={item}
            disabled={!canSwitch(item.id)}
            pending={isSwitching(item.id)}
            onToggle={() => onToggle(item.id)}
          />
        )}
        keyboardShouldPersistTaps="handled"
        showsHorizontalScrollIndicator={false}
        style={styles.rail}
        contentContainerStyle={styles.zones}
      />
    </View>
  )
}

type ZoneProps = { channel: LampChannel; disabled: boolean; pending: boolean; onToggle: () => void }

function Zone({ channel, disabled, pending, onToggle }: ZoneProps) {
  const t = useTx()
  // The card is lit only for `on`, while the button offers turning on only for `off`. Any other
  // state would therefore look unlit and offer turning off.
  const power = channelPowerState(channel)
  // The display number wins where there is one: id 5 with display number 2 is named with 2, and
  // without a display number with 5. A display number of 0 would count too, as `??` passes over
  // null and undefined only.
  const name = t('mcl.zoneName', { id: channel.displayNumber ?? channel.id })
  return (
    <GlassCard flat isLit={power === 'on'} style={styles.zone}>
      <View>
        <Text kind="name">{name}</Text>
        <Text kind="label" isStrong={power === 'on'} color={power === 'on' ? 'textWarm' : 'mutedStrong'}>
          {powerStatusLabel(power)}
        </Text>
      </View>
      <DevicePowerButton
        state={power}
        label={`${name} · ${t(power === 'off' ? 'power.turnOn' : 'power.turnOff')}`}
        pending={pending}
        isReversible
        disabled={disabled}
        onPress={onToggle}
      />
    </GlassCard>
  )
}

/**
 * The rail's negative margin cancels the page padding, so that cards scroll right up to the
 * screen's edge, and `zones` puts the same padding back inside, so that the first card still lines
 * up with the header. The two must change together. `flexGrow: 0` keeps the list from taking spare
 * height in the column.
 */
const styles = StyleSheet.create({
  section: { gap: 10 },
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  rail: { flexGrow: 0, marginHorizontal: -PREVIEW_PAGE_PADDING },
  zones: { gap: 8, paddingHorizontal: PREVIEW_PAGE_PADDING },
  zone: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingVertical: PREVIEW_ROW_PADDING_Y,
    paddingHorizontal: PREVIEW_ROW_PADDING_X,
  },
})
