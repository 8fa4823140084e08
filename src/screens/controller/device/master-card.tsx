/*
 * Shows the state of the whole controller and offers one button for it. The power comes from the
 * device, while the lamps are looked at separately, and the two together choose the title. When
 * the outputs are old, their time takes the place of the usual caption. The card switches nothing
 * itself: `onPress` comes from the caller, and `api` tells which channels are still switching.
 */
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { formatDayAndTime, useTx } from '../../../i18n'
import { useOldOutputsAt } from '../../../state/controllers'
import {
  allLamps,
  devicePowerState,
  hasTold,
  isLit,
  type MultiChannelLightRouteSource,
} from '../../../state/lamps'
import { DevicePowerButton, GlassCard, StatusDot, Text } from '../../../ui'
import { PREVIEW_CARD_PADDING } from '../kit'
import { ControllerDeviceUpdateStatus } from '../updates'

type MasterCardProps = {
  api: MultiChannelLightRouteSource
  /**
   * While this is false the summary counts zones only, and the title can't say that everything is
   * off.
   */
  areLampsKnown: boolean
  disabled: boolean
  onPress: () => void
}

/** The whole controller at once. */
export function MasterCard({ api, areLampsKnown, disabled, onPress }: MasterCardProps) {
  const { device, mode, online } = api
  const t = useTx()
  // At a scale of 2 the details ask for a width of 300 instead of 150, which makes the line wrap
  // where the button no longer fits beside them.
  const { fontScale } = useWindowDimensions()
  const oldAt = useOldOutputsAt(device.id)
  const power = devicePowerState(device)
  // One open zone is enough: 'mixed' lights the card just as 'on' does.
  const isRunning = power === 'on' || power === 'mixed'
  const lamps = allLamps(device)
  // A controller without lamps has nothing left to tell, and otherwise one lamp that has told is
  // enough. `areLampsKnown` keeps a list that hasn't been read from passing as one without lamps.
  const haveLampsTold = areLampsKnown && (lamps.length === 0 || lamps.some(hasTold))
  // Lamps are switched by themselves.
  const isAllOff = power === 'off' && haveLampsTold && !lamps.some(isLit)
  const [openZones, totalZones] = [device.channels.filter(({ on }) => on).length, device.channels.length]

  // The summary waits until at least one channel has reported its power. The button is pending
  // only while all channels are switching, so a single zone among several doesn't hold it up;
  // `every` is true of an empty list, hence the check of `totalZones`. Its label offers turning on
  // only for 'off', so 'mixed' and 'unknown' offer turning off.
  return (
    <GlassCard flat isLit={isRunning} style={styles.card}>
      <Text kind="detail">
        {oldAt === null ? t('mcl.masterControl') : t('connection.asOf', { time: formatDayAndTime(oldAt) })}
      </Text>
      <Text kind="title" maxFontSizeMultiplier={1.5}>
        {t(isAllOff ? 'mcl.allOff' : titleKeys[power])}
      </Text>
      <View style={styles.line}>
        <View style={[styles.details, { flexBasis: 150 * fontScale }]}>
          <View style={styles.online}>
            <StatusDot size={6} active={online === 'online'} />
            <Text kind="detail">
              {t(mode === 'mock' ? 'mcl.mockOnline' : `controllerCloud.online.${online}`)}
            </Text>
          </View>
          {mode === 'cloud' && (
            <ControllerDeviceUpdateStatus
              controllerId={device.id}
              controllerName={device.name}
              online={online}
              api={api}
            />
          )}
          {device.channels.some(({ reportedPower }) => reportedPower !== 'unknown') && (
            <Text kind="detail">
              {haveLampsTold
                ? t('mcl.zoneAndDeviceSummary', {
                    openZones,
                    totalZones,
                    openDevices: lamps.filter(isLit).length,
                    totalDevices: lamps.length,
                  })
                : t('controllerCloud.outputSummary', { open: openZones, total: totalZones })}
            </Text>
          )}
        </View>
        <View style={styles.power}>
          <DevicePowerButton
            circular
            state={power}
            label={`${device.name} · ${t(power === 'off' ? 'power.turnOn' : 'power.turnOff')}`}
            pending={totalZones > 0 && device.channels.every(({ id }) => api.isSwitching(id))}
            isReversible
            disabled={disabled}
            onPress={onPress}
          />
        </View>
      </View>
    </GlassCard>
  )
}

/**
 * The title for 'off' speaks of the zones alone, since lamps may still be lit; `isAllOff` replaces
 * it once that is ruled out.
 */
const titleKeys = {
  on: 'mcl.controllerRunning',
  mixed: 'mcl.controllerRunning',
  off: 'mcl.zonesOff',
  unknown: 'power.unknown',
} as const

const styles = StyleSheet.create({
  card: { padding: PREVIEW_CARD_PADDING, paddingTop: 16, paddingBottom: 14 },
  // With large text the button goes below.
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  // As high with news as without: what stands below must not move from under a finger.
  details: { flexGrow: 1, maxWidth: '100%', justifyContent: 'center', gap: 2, minHeight: 66 },
  power: { marginLeft: 'auto' },
  online: { flexDirection: 'row', alignItems: 'center', gap: 6 },
})
