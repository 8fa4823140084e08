import { CrownIcon } from 'phosphor-react-native/src/icons/Crown'
import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { UserIcon } from 'phosphor-react-native/src/icons/User'
import { UserPlusIcon } from 'phosphor-react-native/src/icons/UserPlus'
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useGarden } from '../../state/garden'
import { CardSection, Intro, Notice, Placeholder, Row, Screen, ScreenHeader } from '../../ui'
import { LoadFailure } from '../load-failure'
import type { ScreenProps } from '../navigation'
import { memberDetails } from './members'

export function YardMembersScreen({ navigation }: ScreenProps<'YardMembers'>) {
  const t = useTx()
  const { members, role, handoverProtection } = useGarden((garden) => garden.activeYard)
  const isInstaller = useGarden((garden) => garden.accountType === 'installer')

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
          <UnknownMembers />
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

/** Everybody is a member of their own garden: none means that they are still being read, or couldn't be. */
function UnknownMembers() {
  const t = useTx()
  const hasFailed = useCorvane(({ error }) => error !== null)
  const refresh = useCorvane((account) => account.refresh)
  if (!hasFailed) return <Placeholder />
  return <LoadFailure title={t('yards.dataUnavailable')} onReload={() => refresh()} />
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
