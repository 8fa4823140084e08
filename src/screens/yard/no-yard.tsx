/*
 * Stands where a garden's hub would be and tells three cases apart: still waiting, failed to read,
 * and known to have no garden. The account store and the shared check for unread gardens decide
 * between them; only the last case offers to create a garden.
 */
import { HouseLineIcon } from 'phosphor-react-native/src/icons/HouseLine'
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { Message, Placeholder, PrimaryButton, Screen, ScreenHeader } from '../../ui'
import { GardensUnread, useAreGardensUnread } from '../load-failure'
import { useAppNavigation } from '../navigation'

/** In place of a garden's hub: there is none yet, or none could be read. */
export function NoYard() {
  const t = useTx()
  const navigation = useAppNavigation()
  // Somebody who isn't signed in has no cloud data to wait for, so the answer counts as known at
  // once.
  const isKnown = useCorvane((account) => account.dataReady || account.authStatus !== 'signed-in')
  const hasFailed = useAreGardensUnread()
  // While this holds, the header has no subtitle, since neither of its texts is established yet.
  const isWaiting = !isKnown && !hasFailed

  return (
    <>
      <ScreenHeader
        title={t('yards.management')}
        subtitle={isWaiting ? undefined : t(hasFailed ? 'yards.dataUnavailable' : 'yards.noAccountYards')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {isWaiting && <Placeholder />}
        {hasFailed && <GardensUnread />}
        {isKnown && (
          <Message icon={HouseLineIcon} title={t('yards.empty')} body={t('yards.createAfter')}>
            <PrimaryButton label={t('home.createYard')} onPress={() => navigation.navigate('CreateYard')} />
          </Message>
        )}
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { paddingTop: 12 } })
