/*
 * Lists the account's profile from the store, for reading only. The profile may be missing, and
 * its fields may be missing or empty: `||` turns all of these into a dash, where `??` would leave
 * an empty row.
 */
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { CardSection, Row, Screen, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'
import { ProfileCard } from './profile-card'

export function AccountDetailsScreen({ navigation }: ScreenProps<'AccountDetails'>) {
  const t = useTx()
  const profile = useCorvane((account) => account.profile)
  // Anything but 'installer' reads as a Corvane account, and so does a profile that isn't there.
  const type = profile?.accountType === 'installer' ? t('roles.installer') : t('yards.corvaneAccount')

  return (
    <>
      <ScreenHeader title={t('yards.accountDetails')} onBack={navigation.goBack} />
      <Screen contentStyle={styles.content}>
        <ProfileCard />
        <CardSection title={t('yards.accountInformation')}>
          <Row title={t('yards.accountName')} value={profile?.displayName || '—'} />
          <Row title={t('auth.email')} value={profile?.email || '—'} />
          <Row title={t('auth.phone')} value={profile?.phone || '—'} />
          <Row title={t('yards.accountType')} value={type} />
        </CardSection>
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
