/*
 * Takes the place of a page whose controller isn't known: a placeholder while the device list is
 * first being read, and after that a message with the way back.
 */
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { Message, Placeholder, Screen, ScreenHeader } from '../../../ui'
import { useAppNavigation } from '../../navigation'

/** For a controller that was removed, or belongs to another garden. */
export function MissingDevice() {
  const t = useTx()
  const navigation = useAppNavigation()
  // Only an empty list that is still loading counts as reading. Once some device is listed, a
  // reload doesn't take the message away again.
  const isReading = useDevices((hub) => hub.loading && hub.devices.length === 0)
  return (
    <>
      <ScreenHeader
        title={t('tidro.irrigationController')}
        subtitle={t('tidro.localDevice')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {isReading ? (
          <Placeholder />
        ) : (
          <Message
            icon={WarningCircleIcon}
            isFailure
            title={t('tidro.missingFromYard')}
            body={t('tidro.refreshList')}
          />
        )}
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { paddingTop: 12 } })
