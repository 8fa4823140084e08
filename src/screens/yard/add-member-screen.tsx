/*
 * Adds a registered account to the active garden under a chosen role. Only an owner whose garden
 * has no handover protection gets the form; everybody else gets a locked page that tells why. The
 * form checks the address while it is typed, then looks up the account, and adds it by the user id
 * that the lookup gave. An address that turns out to belong to a member is remembered, so that the
 * complaint stands at the field instead of in a toast.
 */
import { useState } from 'react'
import { Keyboard, StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvaneStore } from '../../state/account'
import { watchGarden } from '../../state/active-workspace'
import { useGarden, useGardenStore } from '../../state/garden'
import { useToast } from '../../state/toast'
import { CardSection, Footer, Intro, PrimaryButton, Screen, ScreenHeader } from '../../ui'
import { isEmailAddress } from '../account'
import type { ScreenProps } from '../navigation'
import { useOneAction, useRunning } from '../one-action'
import { ControllersStay } from './controllers-stay'
import { EmailField } from './email-field'
import { LockedScreen } from './locked-screen'
import { findListedMember } from './members'
import { type GivenRole, PermissionDescription, RoleChoice } from './permission-description'
import { useAccountLookup } from './use-account-lookup'

export function AddMemberScreen({ navigation }: ScreenProps<'AddMember'>) {
  const t = useTx()
  const isOwner = useGarden(({ activeYard }) => activeYard.role === 'owner')
  // Protection outranks the role in the texts below: an owner is locked out by it too, and
  // somebody who isn't the owner reads of the protection first.
  const isProtected = useGarden(({ activeYard }) => activeYard.handoverProtection !== null)
  if (isOwner && !isProtected) return <AddMemberForm goBack={navigation.goBack} />

  return (
    <LockedScreen
      title={t('yards.addMember')}
      subtitle={t(isProtected ? 'protection.alertTitle' : 'yards.ownerOnly')}
      reason={t(isProtected ? 'protection.cannotMembers' : 'yards.ownerCanAdd')}
      onBack={navigation.goBack}
    />
  )
}

function AddMemberForm({ goBack }: { goBack: () => void }) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const clearToast = useToast((toasts) => toasts.clearToast)
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const { name, members } = useGarden((garden) => garden.activeYard)
  const findAccount = useAccountLookup()
  const addMember = useGarden((garden) => garden.addMember)
  const action = useOneAction()
  const isAdding = useRunning(action, Boolean)
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<GivenRole>('user')
  /** Belongs to a member, as the last attempt told. */
  const [refusedEmail, setRefusedEmail] = useState<string | null>(null)

  // Looked up at every drawing, so an address is refused without asking the cloud as soon as its
  // member is in the list on this phone.
  const listed = findListedMember(members, email)
  const canAdd = isEmailAddress(email) && !listed
  const roleName = t(`roles.${role}`)

  // An empty field gets no complaint here; the button names the reason itself. The refused address
  // is kept without outer blanks and compared that way, so the complaint goes once another address
  // is typed and comes back with the old one.
  function complaint(): string | undefined {
    if (listed) return t('yards.alreadyMemberNamed', { name: listed.name })
    if (email.trim() && !isEmailAddress(email)) return t('yards.invalidEmail')
    return email.trim() === refusedEmail ? t('yards.alreadyMember') : undefined
  }

  function add() {
    if (!canAdd) return
    const wanted = email.trim()
    // Taken before the first wait, since it has to compare with the garden in which the button was
    // pressed.
    const isSameGarden = watchGarden(account)
    const work = async (isStillHere: () => boolean) => {
      const found = await findAccount(wanted)
      // Whoever has gone back meanwhile still wants it, but not in another garden.
      if (!isSameGarden()) return notify(t('yards.addFailed'), { variant: 'error' })
      if (!found) return notify(t('yards.notFound'), { variant: 'error' })
      // Nothing is sent for an account that is a member already. The complaint appears at the
      // field, and the page stays open for another address.
      if (found.alreadyMember) return setRefusedEmail(wanted)
      try {
        await addMember(wanted, role, found.userId)
      } catch (failure) {
        // On another phone, or before this page was left and opened again, they may have been added meanwhile.
        const { members } = garden.getState().activeYard
        // The list is read from the store again, because the one from the drawing may be older
        // than the failure. The user id decides: if it is listed by now, the failure only means
        // that they are a member; anything else is thrown on to the action.
        if (!members.some(({ id }) => id === found.userId)) throw failure
        return setRefusedEmail(wanted)
      }
      // The member has been added by now; whoever has left just isn't told here, and no other
      // screen is closed by goBack.
      if (!isStillHere()) return
      notify(t('yards.addedAs', { role: roleName }))
      goBack()
    }
    Keyboard.dismiss()
    // What the last attempt said must not stand beside the new one while it runs.
    setRefusedEmail(null)
    clearToast()
    action.run(true, work, { fallbackMessage: t('yards.addFailed'), isMissedElsewhere: true })
  }

  return (
    <>
      <ScreenHeader title={t('yards.addMember')} subtitle={name} onBack={goBack} />
      <Screen contentStyle={styles.content}>
        <Intro title={t('yards.addByAccount')} body={t('yards.addByAccountHint')} />
        <CardSection title={t('yards.userAccount')} isPadded>
          <EmailField
            label={t('yards.registeredEmail')}
            placeholder={t('yards.emailPlaceholder')}
            value={email}
            onChange={setEmail}
            onSubmit={Keyboard.dismiss}
            error={complaint()}
            hint={t('yards.addPermissionHint')}
          />
        </CardSection>
        <CardSection title={t('yards.memberRole')} isPadded>
          <RoleChoice role={role} onChange={setRole} />
          <PermissionDescription role={role} />
        </CardSection>
        <ControllersStay />
      </Screen>
      <Footer>
        <PrimaryButton
          label={isAdding ? t('yards.adding') : t('yards.addAs', { role: roleName })}
          isRunning={isAdding}
          whyNot={!canAdd && (complaint() ?? t('yards.invalidEmail'))}
          onPress={add}
          style={styles.add}
        />
      </Footer>
    </>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 }, add: { flex: 1 } })
