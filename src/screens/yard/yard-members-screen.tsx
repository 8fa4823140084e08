/*
 * Lists the members of the active garden with their roles, and offers an owner the ways to add one
 * or to hand the garden over. The list and the actions depend on different things: the first on
 * whether members are known, the second on the role and the handover protection. Each member's row
 * leads to a screen of its own, which gets just the member's id.
 */
import { CrownIcon } from 'phosphor-react-native/src/icons/Crown'
import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { UserIcon } from 'phosphor-react-native/src/icons/User'
import { UserPlusIcon } from 'phosphor-react-native/src/icons/UserPlus'
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden } from '../../state/garden'
import { CardSection, Intro, Notice, Row, Screen, ScreenHeader } from '../../ui'
import { useFreshGarden } from '../fresh-garden'
import type { ScreenProps } from '../navigation'
import { memberDetails } from './members'
import { UnknownGarden } from './unknown-garden'

export function YardMembersScreen({ navigation }: ScreenProps<'YardMembers'>) {
  const t = useTx()
  // The role is the user's own in this garden, while the rows below show each member's. An empty
  // list means that the members aren't loaded, so the subtitle is left out rather than counting
  // zero people.
  const { members, role, handoverProtection } = useGarden((garden) => garden.activeYard)
  // Comes from the account and not from the garden: delivery takes an owner whose account is an
  // installer's.
  const isInstaller = useGarden((garden) => garden.accountType === 'installer')
  useFreshGarden()

  // Protection and the owner's actions exclude each other. Under protection everyone sees the
  // locked notice, whatever their role; without it an owner gets the actions, and others get
  // nothing in their place.
  return (
    <>
      <ScreenHeader
        title={t('yards.members')}
        subtitle={
          members.length > 0
            ? t('yards.youAre', { count: members.length, role: t(`roles.${role}`) })
            : undefined
        }
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        <Intro title={t('yards.threeRoles')} body={t('yards.threeRolesBody')} />
        {/* Everybody is a member of their own garden: without any they aren't known yet. */}
        {members.length > 0 ? (
          <CardSection title={t('yards.memberList')}>
            {members.map((member) => (
              <Row
                key={member.id}
                icon={member.role === 'owner' ? CrownIcon : UserIcon}
                title={member.name}
                subtitle={memberDetails(member, t)}
                value={t(`roles.${member.role}`)}
                onPress={() => navigation.navigate('MemberDetail', { memberId: member.id })}
              />
            ))}
          </CardSection>
        ) : (
          <UnknownGarden />
        )}
        {handoverProtection && <Notice tone="info" icon={LockSimpleIcon} title={t('yards.membersLocked')} />}
        {!handoverProtection && role === 'owner' && (
          <CardSection title={t('yards.ownerOps')}>
            <Row
              icon={UserPlusIcon}
              title={t('yards.addMember')}
              subtitle={t('yards.addMemberHint')}
              onPress={() => navigation.navigate('AddMember')}
            />
            {isInstaller && (
              <Row
                icon={CrownIcon}
                title={t('yards.deliver')}
                subtitle={t('yards.deliverEmailShort')}
                onPress={() => navigation.navigate('TransferYard')}
              />
            )}
          </CardSection>
        )}
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
