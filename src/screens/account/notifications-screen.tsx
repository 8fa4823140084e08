/*
 * Shows a header with a way back and, under it, one fixed message in place of a list of
 * notifications. It loads nothing and keeps no state: the words come from the translations, and
 * navigation serves only to go back.
 */
import { BellIcon } from 'phosphor-react-native/src/icons/Bell'
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { Message, Screen, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'

export function NotificationsScreen({ navigation }: ScreenProps<'Notifications'>) {
  const t = useTx()
  return (
    <>
      <ScreenHeader
        title={t('yards.messageNotify')}
        subtitle={t('yards.deviceActivity')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        <Message icon={BellIcon} title={t('yards.noRealNotifications')} body={t('yards.notificationsHint')} />
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { paddingTop: 12 } })
