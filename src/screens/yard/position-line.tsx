import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../i18n'
import { system } from '../../platform/system'
import { darkColors, TextLink, useErrorFeedback, useSpoken } from '../../ui'
import type { useYardCreationLocation } from './use-yard-creation-location'

type PositionLineProps = Omit<ReturnType<typeof useYardCreationLocation>, 'point'>

/** Why the garden can't be created yet, as long as the phone's position is unknown. */
export function PositionLine({ error, loading, retry }: PositionLineProps) {
  const t = useTx()
  const report = useErrorFeedback()
  const problem = error && !loading ? t(`yards.locationError.${error}`) : ''
  useSpoken(problem)
  if (loading) {
    return (
      <View role="status" aria-live="polite">
        <Text style={styles.text}>{t('yards.locating')}</Text>
      </View>
    )
  }
  if (!error) return null

  return (
    <View style={styles.problem}>
      <Text role="alert" style={[styles.text, styles.error]}>
        {problem}
      </Text>
      <View style={styles.ways}>
        <TextLink label={t('yards.retryLocation')} isStrong onPress={retry} />
        {error !== 'unavailable' && (
          <TextLink
            label={t('management.openSystemSettings')}
            isStrong
            onPress={() => system.openSettings().catch((failure) => report(failure))}
          />
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  problem: { gap: 8, width: '100%', paddingBottom: 4 },
  text: { width: '100%', fontSize: 13, lineHeight: 20, color: darkColors.mutedStrong },
  error: { color: darkColors.danger },
  ways: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 24, rowGap: 12 },
})
