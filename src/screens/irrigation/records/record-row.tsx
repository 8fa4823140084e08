/*
 * Draws one watering record: a badge for its mode, what ran and when, and the outcome. The result
 * code decides the look of the whole row, with 0 as success and anything else as a failure with
 * code and reason. Site name and channel count come from the device state, since the record
 * carries only numbers. The rows bring their own background and corners, so that neighbours join
 * into one card.
 */
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useTx } from '../../../i18n'
import { formatRecordTime, recordModeLabel, type TidroRecord } from '../../../irrigation'
import { darkColors, radii, Text } from '../../../ui'
import { useTidroDevice } from '../device'
import { formatDuration, modeDescription, resultDescription } from '../rules'

/** The rows of a day make up one card. */
type RecordRowProps = { record: TidroRecord; isFirst: boolean; isLast: boolean }

export function RecordRow({ record, isFirst, isLast }: RecordRowProps) {
  const t = useTx()
  // Widths grow with the user's text size. At a scale of 1.5 the texts ask for a basis of 90 * 1.5
  // = 135 and a failure may take 34 * 1.5 = 51 percent, so large text wraps to a new line sooner
  // instead of being squeezed.
  const { fontScale } = useWindowDimensions()
  const { siteNumber, mode, resultCode, startedAtSeconds, durationSeconds } = record
  const channelCount = useTidroDevice((device) => device.capabilities.channelCount)
  // Selects just the name, which is undefined if the record's site isn't among the device's sites.
  const siteName = useTidroDevice(({ sites }) => sites.find(({ number }) => number === siteNumber)?.name)
  const isDone = resultCode === 0
  // Goes into the detail line of each row, and serves as the title too when a record has no site.
  const modeText = modeDescription(channelCount, mode)
  // Three cases: no site number gives the mode, a known site gives its name, and an unknown one
  // gives a text made from its number, so a record of site 3 still says which zone it was.
  const title = siteNumber === null ? modeText : (siteName ?? t('tidro.zoneN', { n: siteNumber }))

  return (
    <View style={[styles.row, isFirst ? styles.first : styles.following, isLast && styles.last]}>
      <View style={[styles.badge, !isDone && styles.failedBadge]}>
        <Text isStrong color={isDone ? 'amberText' : 'danger'} maxFontSizeMultiplier={1.3}>
          {recordModeLabel(channelCount, mode)}
        </Text>
      </View>
      <View style={[styles.texts, { flexBasis: 90 * fontScale }]}>
        <Text isStrong color="text">
          {title}
        </Text>
        <Text kind="detail" style={styles.figures}>
          {[formatRecordTime(startedAtSeconds), modeText, formatDuration(durationSeconds)].join(' · ')}
        </Text>
      </View>
      {isDone ? (
        <Text kind="detail" color="success" style={[styles.figures, styles.doneText]}>
          {t('tidro.records.done')}
        </Text>
      ) : (
        <View style={[styles.failure, { maxWidth: `${34 * fontScale}%` }]}>
          <View style={styles.code}>
            <WarningCircleIcon size={13} color={darkColors.danger} />
            <Text kind="label" isStrong color="danger">
              E{resultCode}
            </Text>
          </View>
          <Text kind="detail" style={[styles.figures, styles.reason]}>
            {resultDescription(resultCode)}
          </Text>
        </View>
      )}
    </View>
  )
}

/**
 * first and last round the outer corners, and a row that is alone in its day gets both. Each later
 * row draws a hairline on top, so there are lines between rows but none above the first. doneText
 * and failure share the automatic left margin, which keeps the outcome at the right edge even
 * after wrapping.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: 12,
    minHeight: 59,
    paddingVertical: 9,
    paddingHorizontal: 14,
    backgroundColor: darkColors.cardPrimary,
  },
  first: { borderTopLeftRadius: radii.lg, borderTopRightRadius: radii.lg },
  following: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: darkColors.lineStrong },
  last: { borderBottomLeftRadius: radii.lg, borderBottomRightRadius: radii.lg },
  badge: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.sm,
    backgroundColor: darkColors.amberSoft,
  },
  failedBadge: { backgroundColor: darkColors.dangerSoft },
  // With large text the outcome goes below.
  texts: { flexGrow: 1, maxWidth: '100%', gap: 2 },
  figures: { fontVariant: ['tabular-nums'] },
  doneText: { marginLeft: 'auto' },
  failure: { marginLeft: 'auto', alignItems: 'flex-end' },
  code: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  reason: { textAlign: 'right' },
})
