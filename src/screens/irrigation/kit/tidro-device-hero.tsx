/*
 * Draws the card at the head of a controller: picture, name, signal and battery, the state of the
 * connection, what is running, and chips for standby, rain and soil. Levels and most of the texts
 * come ready-made in `presentation`; the functions here only turn them into icons and colours.
 * Nothing is kept between drawings, so the card is as current as its props.
 */
import { BatteryEmptyIcon } from 'phosphor-react-native/src/icons/BatteryEmpty'
import { BatteryFullIcon } from 'phosphor-react-native/src/icons/BatteryFull'
import { BatteryHighIcon } from 'phosphor-react-native/src/icons/BatteryHigh'
import { BatteryLowIcon } from 'phosphor-react-native/src/icons/BatteryLow'
import { BatteryMediumIcon } from 'phosphor-react-native/src/icons/BatteryMedium'
import { BatteryWarningIcon } from 'phosphor-react-native/src/icons/BatteryWarning'
import { CloudRainIcon } from 'phosphor-react-native/src/icons/CloudRain'
import { PauseIcon } from 'phosphor-react-native/src/icons/Pause'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { WifiLowIcon } from 'phosphor-react-native/src/icons/WifiLow'
import { WifiMediumIcon } from 'phosphor-react-native/src/icons/WifiMedium'
import { WifiSlashIcon } from 'phosphor-react-native/src/icons/WifiSlash'
import { StyleSheet, View } from 'react-native'
import type { BleSessionState } from '../../../ble'
import { useTx } from '../../../i18n'
import type { SignalLevel } from '../../../irrigation'
import { DeviceConnectionBadge, darkColors, GlassCard, type Icon, Picture, Text } from '../../../ui'
import type { TidroHeaderPresentation } from '../rules'

/**
 * The badge gets `connectionState` as it is, null included. `connected` alone decides whether
 * `ble` is named as a connected route, so the caller has to keep the two in step.
 */
type TidroDeviceHeroProps = {
  model: string
  connectionState: BleSessionState | null
  connected: boolean
  presentation: TidroHeaderPresentation
}

/** How the controller is, above its tabs. */
export function TidroDeviceHero({ model, connectionState, connected, presentation }: TidroDeviceHeroProps) {
  const t = useTx()
  const { signalLevel, signalAccessibilityLabel, batteryLevel, batteryAccessibilityLabel } = presentation
  const { rainLabel, soilLabel, standby } = presentation

  // The column of texts is one accessible element, so a screen reader stops once for the name, the
  // glyphs, the badge and the chips together. The row of chips is left out altogether when it
  // would hold nothing, since even an empty row would add the column's gap of 8 below the line
  // before it.
  return (
    <GlassCard flat style={styles.card}>
      <Picture
        source={require('../../../assets/images/devices/irrigation-controller.jpg')}
        shade="intoCard"
        style={styles.picture}
      />
      <View accessible style={styles.texts}>
        <View style={styles.line}>
          <Text kind="name" maxFontSizeMultiplier={1.4} style={styles.title}>
            {t('devices.controllerTitle', { model })}
          </Text>
          <Glyph icon={signalIcon(signalLevel)} label={signalAccessibilityLabel} />
          <Glyph
            icon={batteryIcon(batteryLevel)}
            label={batteryAccessibilityLabel}
            isAlarming={batteryLevel === 'low'}
          />
        </View>
        <View style={[styles.line, styles.spread]}>
          <DeviceConnectionBadge state={connectionState} connectedRoutes={connected ? ['ble'] : []} />
          <RunningLine label={presentation.runningLabel} />
        </View>
        {(standby || rainLabel || soilLabel) && (
          <View style={[styles.line, styles.chips]}>
            {standby && (
              <StateChip icon={PauseIcon} color={darkColors.amberText} label={t('tidro.standby')} />
            )}
            {rainLabel && <StateChip icon={CloudRainIcon} color={darkColors.blueBright} label={rainLabel} />}
            {soilLabel && <StateChip icon={PlantIcon} color={darkColors.success} label={soilLabel} />}
          </View>
        )}
      </View>
    </GlassCard>
  )
}

/**
 * `isAlarming` changes nothing but the colour, so whatever is alarming must also be said in
 * `label`.
 */
type GlyphProps = { icon: Icon; label: string; isAlarming?: boolean }

const Glyph = ({ icon: GlyphIcon, label, isAlarming = false }: GlyphProps) => (
  // Phones do without a view that draws nothing, and so without its label, unless they are told.
  <View role="img" aria-label={label} collapsable={false}>
    <GlyphIcon size={19} color={isAlarming ? darkColors.danger : darkColors.textWarm} />
  </View>
)

/**
 * Draws a dot and the label beside it, both green while something runs. It is told no state of its
 * own and concludes it from the wording of the label.
 */
function RunningLine({ label }: { label: string }) {
  const t = useTx()
  // The two idle texts are excluded and everything else counts as running. The caller therefore
  // has to take the label from the same two translations, in the same language: an idle label
  // worded in any other way would light the dot.
  const isRunning = label !== t('tidro.allClosed') && label !== t('tidro.unsynced')
  return (
    <View style={styles.running}>
      <View style={[styles.dot, isRunning && styles.litDot]} />
      <Text kind="detail" color={isRunning ? 'success' : 'mutedStrong'} style={styles.shrinking}>
        {label}
      </Text>
    </View>
  )
}

/**
 * The colour goes to the icon alone and the text keeps that of its kind. The text may shrink, so a
 * long label wraps inside its chip instead of pushing past the edge of the card.
 */
const StateChip = ({ icon: ChipIcon, color, label }: { icon: Icon; color: string; label: string }) => (
  <View style={styles.chip}>
    <ChipIcon size={14} color={color} />
    <Text kind="detail" style={styles.shrinking}>
      {label}
    </Text>
  </View>
)

/**
 * `offline` is dealt with first, which leaves numbers for the comparisons below. Levels 0 and 1
 * give the low icon, 2 and 3 the medium one, 4 and more the high one. A level of 0 is thus still
 * drawn as a weak signal, and only `offline` gets the slashed icon.
 */
function signalIcon(level: SignalLevel): Icon {
  if (level === 'offline') return WifiSlashIcon
  if (level <= 1) return WifiLowIcon
  return level <= 3 ? WifiMediumIcon : WifiHighIcon
}

/**
 * `low` is a state of its own and no place on the scale: it gets the warning icon, and the caller
 * also draws it in the danger colour. Of the whole numbers, 0 and less is empty, 1 to 3 low, 4 to
 * 6 medium, 7 to 9 high, and 10 or more full. An empty battery given as 0 keeps the usual colour.
 */
function batteryIcon(level: number | 'low'): Icon {
  if (level === 'low') return BatteryWarningIcon
  if (level <= 0) return BatteryEmptyIcon
  if (level <= 3) return BatteryLowIcon
  if (level <= 6) return BatteryMediumIcon
  return level <= 9 ? BatteryHighIcon : BatteryFullIcon
}

/**
 * The title takes all the width that is left in its line, which pushes the two glyphs to the right
 * edge. The height of 104 is only a minimum, so large text can make the card grow.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', minHeight: 104 },
  picture: { width: '26%' },
  texts: {
    flex: 1,
    gap: 8,
    justifyContent: 'center',
    paddingVertical: 12,
    paddingLeft: 6,
    paddingRight: 14,
  },
  title: { flex: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  spread: { flexWrap: 'wrap', justifyContent: 'space-between' },
  running: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 6 },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: darkColors.muted },
  litDot: { backgroundColor: darkColors.success },
  chips: { flexWrap: 'wrap', columnGap: 14 },
  chip: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 5 },
  shrinking: { flexShrink: 1 },
})
