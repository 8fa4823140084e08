/*
 * Draws the progress card of an update from the service's state alone: the phase's name, a bar,
 * and, while bytes are being sent, the amounts and the sector. It keeps no state and starts
 * nothing; each published state simply draws it again. The share and sector come from the helpers
 * in firmware-progress, which keep them within bounds, and lookOf picks the icon and colour. A
 * failure adds a notice below the card.
 */
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { CheckCircleIcon } from 'phosphor-react-native/src/icons/CheckCircle'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { StyleSheet, View } from 'react-native'
import { formatSize, useTx } from '../../../i18n'
import { CardSection, darkColors, Notice, SpokenText, Text } from '../../../ui'
import { currentSector, firmwareErrorText, sentShare } from './firmware-progress'
import type { LightOtaPhase, LightOtaState } from './light-ota-service'

export function UpdateProgress({ state }: { state: LightOtaState }) {
  const t = useTx()
  const { phase, bytesSent, totalBytes, sectorCount, errorCode, reconnected } = state
  const share = sentShare(state)
  const isTransferring = phase === 'transferring'
  // Null hides the sector line, both outside the transfer and when the sector count is 0. Index 2
  // of 5 sectors is shown as 3.
  const sector = isTransferring ? currentSector(state) : null
  // Renamed with a capital letter because JSX takes a lower-case tag for a built-in element, not
  // for a component.
  const { icon: PhaseIcon, color } = lookOf(phase)

  // The bar's width uses the exact share, the label and the accessible value a rounded one: 1,000
  // of 9,000 bytes gives 11.1…% and 11. Once completed, a reconnected of null or false gives the
  // same pending text.
  return (
    <View style={styles.progress}>
      <CardSection isPadded title={t('light.ota.progressSection')}>
        <View style={styles.line}>
          <PhaseIcon size={22} color={color} />
          <View style={styles.texts}>
            <SpokenText kind="name">{t(`light.ota.phase.${phase}`)}</SpokenText>
            {isTransferring && (
              <Text style={styles.figures}>
                {t('light.ota.bytesProgress', { sent: formatSize(bytesSent), total: formatSize(totalBytes) })}
              </Text>
            )}
          </View>
          {isTransferring && <Text kind="title" style={styles.figures}>{`${Math.round(share * 100)}%`}</Text>}
        </View>
        <View
          accessible
          role="progressbar"
          aria-label={t('light.ota.progressSection')}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={Math.round(share * 100)}
          style={styles.track}
        >
          <View style={[styles.sent, { width: `${share * 100}%`, backgroundColor: color }]} />
        </View>
        {sector !== null && (
          <Text style={styles.figures}>
            {t('light.ota.sectorProgress', { current: sector, total: sectorCount })}
          </Text>
        )}
        {phase === 'completed' && (
          <Text color="success" style={styles.figures}>
            {t(reconnected ? 'light.ota.completedReconnected' : 'light.ota.completedReconnectPending')}
          </Text>
        )}
      </CardSection>
      {phase === 'failed' && (
        <Notice title={t('light.ota.failedTitle')} body={t(firmwareErrorText(errorCode))} />
      )}
    </View>
  )
}

/**
 * Only the two end phases have a look of their own; all others, 'reconnecting' included, share the
 * last line.
 */
const lookOf = (phase: LightOtaPhase) => {
  if (phase === 'completed') return { icon: CheckCircleIcon, color: darkColors.success }
  if (phase === 'failed') return { icon: WarningCircleIcon, color: darkColors.danger }
  return { icon: BluetoothIcon, color: darkColors.amberText }
}

/**
 * Tabular figures have equal widths, so the numbers don't shift sideways as they count up.
 */
const styles = StyleSheet.create({
  progress: { gap: 12 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, gap: 2 },
  figures: { fontVariant: ['tabular-nums'] },
  track: { height: 6, overflow: 'hidden', borderRadius: 3, backgroundColor: darkColors.ink760 },
  sent: { height: 6, borderRadius: 3 },
})
