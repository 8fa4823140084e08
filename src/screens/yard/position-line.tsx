/*
 * Shows one line about reading the phone's position. While a read is running it says so, without
 * an error it shows nothing, and after a failure it offers ways out. It holds no state: what it
 * shows and the retry come from the creation location hook by way of its props.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { system } from '../../platform/system'
import { SpokenText, settingsAction, TextLink, useErrorFeedback } from '../../ui'
import type { useYardCreationLocation } from './use-yard-creation-location'

type PositionLineProps = Omit<ReturnType<typeof useYardCreationLocation>, 'point'>

/** Why the garden can't be created yet, as long as the phone's position is unknown. */
export function PositionLine({ error, loading, retry }: PositionLineProps) {
  const t = useTx()
  const report = useErrorFeedback()
  if (loading) {
    return <SpokenText style={styles.text}>{t('yards.locating')}</SpokenText>
  }
  // Loading is tested first, so an error that is still set during a retry stays hidden.
  if (!error) return null

  // Retry is offered for each error, the way to the settings for those other than 'unavailable'. A
  // rejected openSettings goes to the error feedback instead of being left unhandled.
  return (
    <View style={styles.problem}>
      <SpokenText color="danger" role="alert" style={styles.text}>
        {t(`yards.locationError.${error}`)}
      </SpokenText>
      <View style={styles.ways}>
        <TextLink label={t('yards.retryLocation')} isStrong onPress={retry} />
        {error !== 'unavailable' && (
          <TextLink
            label={t(settingsAction)}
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
  text: { width: '100%' },
  ways: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 24, rowGap: 12 },
})
