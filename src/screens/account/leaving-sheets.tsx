import { SignOutIcon } from 'phosphor-react-native/src/icons/SignOut'
import { WarningIcon } from 'phosphor-react-native/src/icons/Warning'
import { useState } from 'react'
import {
  CorvaneError,
  createIdempotentRequestTracker,
  getCorvaneClient,
  isStatuslessRuntimeUnavailable,
} from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useDevices } from '../../state/devices'
import { ConfirmSheet, useErrorFeedback } from '../../ui'
import { useOneAction, useRunning } from '../one-action'

type SheetProps = { visible: boolean; onClose: () => void }

export function SignOutSheet({ visible, onClose }: SheetProps) {
  const t = useTx()
  const signOut = useCorvane((account) => account.signOut)
  const action = useOneAction()

  const leave = () =>
    action.run(true, async () => {
      // The account is gone from this phone, whatever the cloud says.
      await signOut().catch(() => {})
      onClose()
    })

  return (
    <ConfirmSheet
      visible={visible}
      title={t('yards.signOut')}
      subtitle={t('yards.signOutHint')}
      icon={SignOutIcon}
      question={t('yards.confirmSignOutAccount')}
      body={t('yards.signOutKeepsData')}
      action={t('yards.confirmSignOut')}
      runningAction={t('yards.signingOut')}
      isRunning={useRunning(action, Boolean)}
      onConfirm={leave}
      onClose={onClose}
    />
  )
}

export function DeleteAccountSheet({ visible, onClose }: SheetProps) {
  const t = useTx()
  const report = useErrorFeedback()
  const signOut = useCorvane((account) => account.signOut)
  const accountId = useCorvane((account) => account.accountId)
  const forgetAccount = useDevices((hub) => hub.forgetAccount)
  const action = useOneAction()
  const [requests] = useState(() => createIdempotentRequestTracker())

  const deleteAccount = () =>
    action.run(true, async () => {
      try {
        const requestId = requests.requestIdFor('delete-current-account')
        await getCorvaneClient().account.requestDeletion({ requestId })
      } catch (failure) {
        // With the answer lost, the account may be gone. The next attempt then finds nobody signed in.
        const mayBeDeleted =
          isStatuslessRuntimeUnavailable(failure) ||
          (failure instanceof CorvaneError && failure.code === 'unauthenticated')
        if (mayBeDeleted) return report(failure)
        const title = t('yards.deleteAccountFailedTitle')
        return report(undefined, { title, message: t('yards.deleteAccountFailedBody') })
      }
      requests.clear()
      onClose()
      await signOut().catch(() => {})
      if (accountId !== null) await forgetAccount(accountId).catch(() => {})
    })

  return (
    <ConfirmSheet
      visible={visible}
      title={t('yards.deleteAccount')}
      subtitle={t('yards.deleteAccountHint')}
      icon={WarningIcon}
      question={t('yards.confirmDeleteAccount')}
      body={t('yards.deleteAccountWarning')}
      action={t('yards.confirmDeleteAccountAction')}
      runningAction={t('yards.deletingAccount')}
      isRunning={useRunning(action, Boolean)}
      onConfirm={deleteAccount}
      onClose={onClose}
    />
  )
}
