/*
 * Shows one member of the open garden and lets its owner change their role, remove them or make
 * them the owner. The member is looked up in the garden's store on each change, so the screen
 * follows the list; a role picked here stays in local state until it is saved. useMemberChanges
 * runs all three changes through one shared action, whose mark tells the buttons which of them is
 * under way. Handover protection takes the changes away, and everybody but the owner sees the role
 * as plain text.
 */
import { CrownIcon } from 'phosphor-react-native/src/icons/Crown'
import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { UserIcon } from 'phosphor-react-native/src/icons/User'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { type MessageKey, tx, useTx } from '../../i18n'
import { useGarden, type WorkspaceMember } from '../../state/garden'
import { useToast } from '../../state/toast'
import {
  CardSection,
  ConfirmSheet,
  darkColors,
  Footer,
  GlassCard,
  Notice,
  PrimaryButton,
  Screen,
  ScreenHeader,
  showDialog,
  Text,
} from '../../ui'
import { useLeaveGone } from '../leave-gone'
import type { ScreenProps } from '../navigation'
import { useOneAction, useRunning } from '../one-action'
import { useUnsavedWork } from '../unsaved-work'
import { contactOf, sinceWhen } from './members'
import { type GivenRole, PermissionDescription, RoleChoice } from './permission-description'

export function MemberDetailScreen({ navigation, route }: ScreenProps<'MemberDetail'>) {
  const { memberId } = route.params
  const t = useTx()
  const listed = useGarden(({ activeYard }) => activeYard.members.find(({ id }) => id === memberId))
  // useState keeps the value of the first render, so this copy outlasts the member's entry in the
  // list.
  const [opened] = useState(listed)
  const isOwner = useGarden(({ activeYard }) => activeYard.role === 'owner')
  const isProtected = useGarden(({ activeYard }) => activeYard.handoverProtection !== null)
  // The account using the app, not the member shown. For an installer the button that hands over
  // ownership is left out.
  const isInstaller = useGarden((garden) => garden.accountType === 'installer')
  const [choice, setChoice] = useState<GivenRole | null>(null)
  const [isCrowning, setIsCrowning] = useState(false)
  // Compares with the live list: for a listed guest, picking user makes this true, and picking
  // guest again makes it false.
  const isChanged = isOwner && listed !== undefined && choice !== null && choice !== listed.role
  const { running, saveRole, remove, makeOwner } = useMemberChanges(memberId, isChanged, navigation)
  // Whoever is being removed leaves the list a moment before the screen does.
  const member = listed ?? (running === 'remove' ? opened : undefined)
  // An owner's entry ends up as guest here too. That has no effect, because such an entry gets no
  // role choice and its save button is disabled.
  const storedRole = member?.role === 'user' ? 'user' : 'guest'
  // Until something is picked, the choice follows the stored role, even if that changes while the
  // screen is open.
  const chosenRole = choice ?? storedRole

  // Gone from the garden meanwhile.
  if (!member) return <ScreenHeader title="" onBack={navigation.goBack} />

  // The owner's own entry is excluded, so the owner can neither remove nor demote themselves here.
  const isOther = isOwner && !member.current
  const mayChange = isOther && !isProtected
  const isOwnerEntry = member.role === 'owner'

  return (
    <>
      <ScreenHeader title={member.name} subtitle={member.accountLabel} onBack={navigation.goBack} />
      <Screen contentStyle={styles.content}>
        <MemberCard member={member} />
        <CardSection title={t('yards.permission')} isPadded>
          {isOther && !isOwnerEntry ? (
            <>
              <RoleChoice role={chosenRole} disabled={isProtected} onChange={setChoice} />
              <PermissionDescription role={chosenRole} installer={member.accountType === 'installer'} />
            </>
          ) : (
            <>
              <View style={styles.role}>
                <RoleIcon member={member} size={20} />
                <Text kind="name">{t(`roles.${member.role}`)}</Text>
              </View>
              <PermissionDescription role={member.role} installer={member.accountType === 'installer'} />
            </>
          )}
        </CardSection>
        {isOther && isProtected && (
          <Notice tone="info" icon={LockSimpleIcon} title={t('yards.membersLocked')} />
        )}
        {mayChange && (
          <View style={styles.actions}>
            {!isInstaller && !isOwnerEntry && (
              <PrimaryButton
                label={t('yards.setOwner')}
                icon={CrownIcon}
                kind="secondary"
                onPress={() => setIsCrowning(true)}
              />
            )}
            <PrimaryButton
              label={t('yards.fromYardDelete')}
              kind="danger"
              isRunning={running === 'remove'}
              disabled={running !== null || isOwnerEntry}
              onPress={() => askToRemove(member.name, remove)}
            />
          </View>
        )}
      </Screen>
      {mayChange && (
        <Footer>
          <PrimaryButton
            label={t(running === 'save' ? 'common.saving' : 'yards.saveRoles')}
            isRunning={running === 'save'}
            disabled={running !== null || isOwnerEntry || chosenRole === storedRole}
            onPress={() => saveRole(chosenRole)}
            style={styles.save}
          />
        </Footer>
      )}
      <ConfirmSheet
        visible={isCrowning}
        title={t('yards.setOwner')}
        subtitle={t('protection.immediate')}
        icon={CrownIcon}
        kind="primary"
        question={member.name}
        body={t('yards.becomeOwnerHint')}
        action={t('yards.confirmSetOwner')}
        runningAction={t('yards.settingOwner')}
        isRunning={running === 'crown'}
        canConfirm={running === null}
        onConfirm={() => makeOwner(() => setIsCrowning(false))}
        onClose={() => setIsCrowning(false)}
      />
    </>
  )
}

/**
 * Runs outside rendering, where hooks can't be called, so the texts come from tx. The removal
 * starts only from the second button.
 */
const askToRemove = (name: string, remove: () => void) =>
  showDialog({
    title: tx('yards.removeTitle', { name }),
    message: tx('yards.removeBody'),
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('yards.remove'), style: 'destructive', onPress: remove },
    ],
  })

/**
 * Holds the three changes and the ways to leave the screen after them. It is called before the
 * screen's early return, since hooks must run in the same order on each render.
 */
function useMemberChanges(
  memberId: string,
  isChanged: boolean,
  navigation: ScreenProps<'MemberDetail'>['navigation'],
) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  // Keeps two cases apart: undefined when the list has members but not this one, null when the
  // list is empty and so tells nothing about them.
  const name = useGarden(({ activeYard: { members } }) =>
    members.length > 0 ? members.find(({ id }) => id === memberId)?.name : null,
  )
  const updateMemberRole = useGarden((garden) => garden.updateMemberRole)
  const removeMember = useGarden((garden) => garden.removeMember)
  const assignOwnership = useGarden((garden) => garden.assignOwnershipToMember)
  const action = useOneAction<'save' | 'remove' | 'crown'>()
  const running = useRunning(action, (mark) => mark)
  // A picked role counts as unsaved only while no change is running, so a save on its way isn't
  // treated as work that would be lost.
  const leaveSettled = useUnsavedWork(isChanged && running === null)
  const goBack = () => leaveSettled(navigation.goBack)
  // During a removal the member is expected to vanish. Null takes the place of the name then, and
  // run does the leaving after its message.
  useLeaveGone(running === 'remove' ? null : name, goBack)

  type Texts = { done: MessageKey; failed: MessageKey }
  // Waits for the change, then reports success, then leaves. If the change is rejected, neither of
  // the last two happens, and the failed text is handed over as the fallback message.
  const run = (
    mark: 'save' | 'remove' | 'crown',
    change: () => Promise<void>,
    { done, failed }: Texts,
    leave = goBack,
  ) => {
    const work = async (isStillHere: () => boolean) => {
      await change()
      // The screen may have been left during the wait; going back now would then close whatever is
      // open instead.
      if (!isStillHere()) return
      notify(t(done))
      leave()
    }
    action.run(mark, work, {
      fallbackMessage: t(failed),
      about: name ?? undefined,
      isMissedElsewhere: true,
    })
  }

  return {
    running,
    saveRole: (role: GivenRole) =>
      run('save', () => updateMemberRole(memberId, role), {
        done: 'yards.memberUpdated',
        failed: 'yards.updateRoleFailed',
      }),
    remove: () =>
      run('remove', () => removeMember(memberId), {
        done: 'yards.memberRemoved',
        failed: 'yards.removeFailed',
      }),
    // Replaces the usual way out: the confirmation sheet is closed first, then the stack is taken
    // back to its first screen instead of one step. The sheet stays open if the change fails,
    // because closing it is part of leaving.
    makeOwner: (closeSheet: () => void) =>
      run(
        'crown',
        () => assignOwnership(memberId),
        { done: 'yards.newOwnerActive', failed: 'yards.setOwnerFailed' },
        () => {
          closeSheet()
          leaveSettled(navigation.popToTop)
        },
      ),
  }
}

function MemberCard({ member }: { member: WorkspaceMember }) {
  const t = useTx()
  const organization = member.installerOrganization
  // contactOf falls back to accountLabel, which the status line already contains, so a contact
  // equal to it gets no line of its own.
  const contact = contactOf(member)
  const since = sinceWhen(member, t)
  // Nothing is put between the note on the current account and the role, so any separator has to
  // come with the translated note.
  const status = `${member.accountLabel} · ${member.current ? t('yards.currentAccountDot') : ''}${t(`roles.${member.role}`)}`
  return (
    <GlassCard flat style={styles.card}>
      <View style={styles.avatar}>
        <RoleIcon member={member} size={26} />
      </View>
      <View style={styles.texts}>
        <Text kind="section" numberOfLines={3}>
          {member.name}
        </Text>
        {contact !== member.accountLabel && <Text>{contact}</Text>}
        <Text kind="detail">{status}</Text>
        {since && <Text kind="detail">{since}</Text>}
        {organization && <Text kind="detail">{`${organization.name} · ${organization.serviceEmail}`}</Text>}
      </View>
    </GlassCard>
  )
}

const RoleIcon = ({ member, size }: { member: WorkspaceMember; size: number }) =>
  member.role === 'owner' ? (
    <CrownIcon size={size} color={darkColors.amberText} />
  ) : (
    <UserIcon size={size} color={darkColors.amberText} />
  )

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12 },
  role: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  actions: { gap: 12 },
  save: { flex: 1 },
  card: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 14 },
  avatar: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 28,
    backgroundColor: darkColors.amberSoft,
  },
  texts: { flex: 1, gap: 2 },
})
