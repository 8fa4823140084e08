/*
 * Hands the open garden over to a customer's account in two steps: look up the address, then
 * confirm the person who was found. The screen decides whether the form may be shown and owns the
 * action that both steps run through; the form keeps the typed address, the customer found and
 * whether the confirmation is open. Deliver relies on a successful find, because it sends the
 * address stored by that lookup.
 */
import { CrownIcon } from 'phosphor-react-native/src/icons/Crown'
import { useState } from 'react'
import { Keyboard, StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useGarden } from '../../state/garden'
import { useToast } from '../../state/toast'
import { CardSection, ConfirmSheet, Footer, Intro, PrimaryButton, Screen, ScreenHeader } from '../../ui'
import { isEmailAddress } from '../account'
import type { ScreenProps } from '../navigation'
import { type OneAction, useOneAction, useRunning } from '../one-action'
import { ControllersStay } from './controllers-stay'
import { EmailField } from './email-field'
import { LockedScreen } from './locked-screen'
import { useAccountLookup } from './use-account-lookup'

export function TransferYardScreen({ navigation, route }: ScreenProps<'TransferYard'>) {
  const t = useTx()
  const isOwner = useGarden(({ activeYard }) => activeYard.role === 'owner')
  const isInstaller = useGarden((garden) => garden.accountType === 'installer')
  const isProtected = useGarden(({ activeYard }) => activeYard.handoverProtection !== null)
  const yardId = useGarden((garden) => garden.activeYardId)
  // It lives here and not in the form, because the screen has to know of a running delivery to
  // decide what to show.
  const action = useOneAction<'find' | 'deliver'>()
  // The garden is handed over before the work is done.
  const isDelivering = useRunning(action, (mark) => mark === 'deliver')
  // The role can change while the delivery is still running. Without isDelivering the form would
  // then give way to the locked screen before the work could report success and leave.
  if (isDelivering || (isOwner && isInstaller && !isProtected)) {
    return (
      <TransferForm
        // A customer who was found for one garden never gets another.
        key={yardId}
        action={action}
        account={route.params?.account ?? ''}
        goBack={navigation.goBack}
        onDelivered={navigation.popToTop}
      />
    )
  }

  // Protection goes first in the wording: for a protected garden its reason is shown even if the
  // user isn't an installer or the owner either.
  return (
    <LockedScreen
      title={t('yards.deliver')}
      subtitle={t(isProtected ? 'protection.alertTitle' : 'yards.installerOwnerOnly')}
      reason={t(isProtected ? 'protection.cannotDeliver' : 'yards.ownerHint')}
      onBack={navigation.goBack}
    />
  )
}

/** `email` is the address that was looked up: the field may say something else by now. */
type Customer = { email: string; name: string }

const nobody: Customer = { email: '', name: '' }

type TransferFormProps = {
  action: OneAction<'find' | 'deliver'>
  account: string
  goBack: () => void
  onDelivered: () => void
}

function TransferForm({ action, account, goBack, onDelivered }: TransferFormProps) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const clearToast = useToast((toasts) => toasts.clearToast)
  const yardName = useGarden((garden) => garden.activeYard.name)
  const accountId = useCorvane((account) => account.accountId)
  const findAccount = useAccountLookup()
  const deliverOwnership = useGarden((garden) => garden.deliverOwnershipToEmail)
  // The mark itself and not just a yes or no, so that the find button and the confirm sheet each
  // show only their own progress.
  const running = useRunning(action, (mark) => mark)
  const [email, setEmail] = useState(account)
  const [customer, setCustomer] = useState(nobody)
  const [isConfirming, setIsConfirming] = useState(false)
  // Governs the error and the hint of the field as well as the find button. A blank field gets no
  // error, though the button still gives its reason.
  const isValid = isEmailAddress(email)

  function find() {
    // Fixed before the lookup starts, so later typing cannot change which address is stored with
    // the result.
    const wanted = email.trim()
    const work = async (isStillHere: () => boolean) => {
      const found = await findAccount(wanted)
      // The lookup takes a while. A result that is no longer wanted must neither show a message
      // nor open the confirmation.
      if (!isStillHere()) return
      // Null means that no account has this address. Other failures of the lookup are thrown and
      // end up with the action.
      if (!found) return notify(t('yards.notFound'), { variant: 'error' })
      // Compared by user id, not by address, to keep the owner from delivering the garden to
      // themselves.
      if (found.userId === accountId) return notify(t('yards.deliverToSelf'), { variant: 'error' })
      // A customer without a display name gets a general one, since the confirmation uses the name
      // as its question.
      setCustomer({ email: wanted, name: found.displayName || t('me.corvaneUser') })
      setIsConfirming(true)
    }
    Keyboard.dismiss()
    clearToast()
    action.run('find', work)
  }

  // Runs from the confirmation. It uses the customer's stored address and not the field's text, so
  // the garden goes to the account the user has just confirmed.
  function deliver() {
    const work = async (isStillHere: () => boolean) => {
      try {
        await deliverOwnership(customer.email)
      } finally {
        // The sheet closes on failure too. The error still passes on to the action, which has a
        // fallback message for it, and the lines after this block are skipped.
        setIsConfirming(false)
      }
      // The handover has already happened at this point; only the message and the way back are
      // left out.
      if (!isStillHere()) return
      notify(t('yards.delivered'))
      onDelivered()
    }
    action.run('deliver', work, { fallbackMessage: t('yards.deliverFailed'), isMissedElsewhere: true })
  }

  return (
    <>
      <ScreenHeader title={t('yards.deliver')} subtitle={yardName} onBack={goBack} />
      <Screen contentStyle={styles.content}>
        <Intro
          icon={CrownIcon}
          title={t('yards.deliverToCustomer')}
          body={t('yards.deliverToCustomerBody')}
        />
        <CardSection title={t('yards.targetUser')} isPadded>
          <EmailField
            label={t('yards.customerEmail')}
            placeholder="customer@example.com"
            value={email}
            onChange={setEmail}
            onSubmit={Keyboard.dismiss}
            error={email.trim() && !isValid ? t('yards.invalidEmail') : undefined}
            hint={isValid ? t('yards.findEmailHint') : undefined}
          />
        </CardSection>
        <ControllersStay />
      </Screen>
      <Footer>
        <PrimaryButton
          label={t(running === 'find' ? 'yards.finding' : 'yards.findCustomer')}
          icon={CrownIcon}
          isRunning={running === 'find'}
          whyNot={!isValid && t('yards.invalidEmail')}
          onPress={find}
          style={styles.find}
        />
      </Footer>
      <ConfirmSheet
        visible={isConfirming}
        title={t('yards.confirmDeliver')}
        subtitle={t('yards.deliverNow')}
        icon={CrownIcon}
        kind="primary"
        question={customer.name}
        body={t('yards.willBecomeOwner', { email: customer.email })}
        action={t('yards.confirmDeliverShort')}
        runningAction={t('yards.delivering')}
        isRunning={running === 'deliver'}
        onConfirm={deliver}
        onClose={() => setIsConfirming(false)}
      />
    </>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 }, find: { flex: 1 } })
