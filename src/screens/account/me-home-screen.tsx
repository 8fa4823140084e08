/*
 * Lays out the user's own tab: profile, installer card, gardens, app settings and the ways to
 * leave. The page itself only remembers which leaving sheet is open. The sections are given the
 * navigation and read the stores on their own, so each follows changes by itself. An empty list of
 * gardens can mean none, not read yet or failed, and useNoGardens finds the words for that in both
 * places that need them.
 */
import { BellIcon } from 'phosphor-react-native/src/icons/Bell'
import { BuildingsIcon } from 'phosphor-react-native/src/icons/Buildings'
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { InfoIcon } from 'phosphor-react-native/src/icons/Info'
import { LampPendantIcon } from 'phosphor-react-native/src/icons/LampPendant'
import { SignOutIcon } from 'phosphor-react-native/src/icons/SignOut'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { TreeIcon } from 'phosphor-react-native/src/icons/Tree'
import { UsersIcon } from 'phosphor-react-native/src/icons/Users'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { buildConfig } from '../../platform/build-config'
import { useCorvane } from '../../state/account'
import { useGarden } from '../../state/garden'
import { CardSection, Row, TabPage } from '../../ui'
import { useAreGardensUnread } from '../load-failure'
import type { TabScreenProps } from '../navigation'
import { DeleteAccountSheet, SignOutSheet } from './leaving-sheets'
import { ProfileCard } from './profile-card'

/**
 * Borrowed from the tab's own props, so that the sections can navigate just where the screen can.
 */
type Navigation = TabScreenProps<'Me'>['navigation']

export function MeHomeScreen({ navigation }: TabScreenProps<'Me'>) {
  const t = useTx()
  // One value for both sheets, so they can't be open together. Both stay mounted and are told by a
  // flag when they show, which is what starts their reading on opening.
  const [leaving, setLeaving] = useState<'sign-out' | 'deletion' | null>(null)
  const stay = () => setLeaving(null)

  return (
    <TabPage title={t('tabs.me')} subtitle={t('yards.accountAndYards')}>
      <View style={styles.page}>
        <Profile navigation={navigation} />
        <Installer navigation={navigation} />
        <Garden navigation={navigation} />
        <CardSection title={t('yards.app')}>
          <Row
            icon={BellIcon}
            title={t('yards.messageNotify')}
            subtitle={t('yards.alertsAndActivity')}
            onPress={() => navigation.navigate('Notifications')}
          />
          <Row
            icon={GearSixIcon}
            title={t('settings.title')}
            subtitle={t('yards.notifyLanguagePrivacy')}
            onPress={() => navigation.navigate('Settings')}
          />
          <Row icon={InfoIcon} title={t('yards.about')} value={buildConfig.version} />
        </CardSection>
        <CardSection>
          <Row danger icon={SignOutIcon} title={t('yards.signOut')} onPress={() => setLeaving('sign-out')} />
          <Row
            danger
            icon={TrashIcon}
            title={t('yards.deleteAccount')}
            onPress={() => setLeaving('deletion')}
          />
        </CardSection>
        <SignOutSheet visible={leaving === 'sign-out'} onClose={stay} />
        <DeleteAccountSheet visible={leaving === 'deletion'} onClose={stay} />
      </View>
    </TabPage>
  )
}

/**
 * Sums up the account in a card that leads to its details. With three gardens the detail names the
 * number 3 and the user's role; with none it falls back to useNoGardens, which may have nothing to
 * say.
 */
function Profile({ navigation }: { navigation: Navigation }) {
  const t = useTx()
  const isInstaller = useCorvane(({ capabilities }) => capabilities?.accountType === 'installer')
  const count = useGarden(({ yards }) => yards.length)
  // The role is that of the active garden, though the count covers all of them. It is read before
  // the count is looked at, so the garden state must offer an activeYard even when the list is
  // empty.
  const role = useGarden(({ activeYard }) => activeYard.role)
  const noGardens = useNoGardens()
  return (
    <ProfileCard
      badge={isInstaller ? t('roles.installer') : undefined}
      detail={count > 0 ? t('yards.countWithRole', { count, role: t(`roles.${role}`) }) : noGardens}
      onPress={() => navigation.navigate('AccountDetails')}
    />
  )
}

/**
 * Appears for installers only; the hooks come before the early return because React needs the same
 * ones on each render. Without an organization the row asks for the card to be completed, but it
 * opens the same screen.
 */
function Installer({ navigation }: { navigation: Navigation }) {
  const t = useTx()
  const isInstaller = useCorvane(({ capabilities }) => capabilities?.accountType === 'installer')
  const organization = useCorvane(({ installerOrganization }) => installerOrganization)
  if (!isInstaller) return null
  return (
    <CardSection title={t('roles.installer')}>
      <Row
        icon={BuildingsIcon}
        title={t('org.title')}
        subtitle={organization ? organization.name : t('yards.completeCard')}
        value={organization ? t('yards.set') : undefined}
        onPress={() => navigation.navigate('InstallerProfile')}
      />
    </CardSection>
  )
}

/**
 * Garden management can be reached even without a garden, while the rows for members and devices
 * need at least one in the list.
 */
function Garden({ navigation }: { navigation: Navigation }) {
  const t = useTx()
  const hasYards = useGarden(({ yards }) => yards.length > 0)
  const name = useGarden(({ activeYard }) => activeYard.name)
  // True only when it is settled that there is no garden. Someone signed in with an empty list and
  // dataReady still false keeps the usual subtitle, so the page doesn't claim there are none while
  // they are being read.
  const hasNone =
    useCorvane(({ authStatus, dataReady }) => authStatus !== 'signed-in' || dataReady) && !hasYards
  const noGardens = useNoGardens()
  return (
    <CardSection title={t('yards.noun')}>
      <Row
        icon={TreeIcon}
        title={t('yards.management')}
        subtitle={t(hasNone ? 'yards.noAccountYards' : 'yards.profileAreasDevicesMembers')}
        value={hasYards ? name : noGardens}
        onPress={() => navigation.navigate('YardManagement')}
      />
      {hasYards && (
        <>
          <Row
            icon={UsersIcon}
            title={t('yards.membersAndRoles')}
            subtitle={t('yards.ownersUsersGuests')}
            onPress={() => navigation.navigate('YardMembers')}
          />
          <Row
            icon={LampPendantIcon}
            title={t('management.title')}
            subtitle={t('yards.physicalMeta')}
            onPress={() => navigation.navigate('DeviceManagement')}
          />
        </>
      )}
    </CardSection>
  )
}

/** What there is to say while no garden is listed: nothing as long as they are being read. */
function useNoGardens() {
  const t = useTx()
  // Without a sign-in there is nothing to wait for, so the empty list counts as final. Signed in,
  // it counts only once the data is ready.
  const isKnown = useCorvane(({ authStatus, dataReady }) => authStatus !== 'signed-in' || dataReady)
  const areUnread = useAreGardensUnread()
  // Comes first because after a failed reading an empty list proves nothing, and "empty" would be
  // a false answer even with dataReady set.
  if (areUnread) return t('yards.loadFailed')
  return isKnown ? t('yards.empty') : undefined
}

const styles = StyleSheet.create({ page: { gap: 24 } })
