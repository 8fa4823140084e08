/*
 * Holds the two sheets that ask before an account is left, by signing out or by deleting it. Each
 * reads the state it warns about again when it opens, and runs its work as one action that also
 * gives the sheet its running state. They differ on failure: an error from signOut is swallowed
 * and the sheet closes, while a failed deletion is reported and leaves the sheet open.
 */
import { SignOutIcon } from 'phosphor-react-native/src/icons/SignOut'
import { WarningIcon } from 'phosphor-react-native/src/icons/Warning'
import { useEffect } from 'react'
import { CorvaneError, isStatuslessRuntimeUnavailable } from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useAccountDeletion } from '../../state/account-deletion'
import { useDevices } from '../../state/devices'
import { ConfirmSheet, Notice, useErrorFeedback } from '../../ui'
import { IrrigationGoesOn, useHasIrrigation } from '../irrigation-goes-on'
import { useAreGardensUnread } from '../load-failure'
import { useOneAction, useRunning } from '../one-action'

type SheetProps = { visible: boolean; onClose: () => void }

export function SignOutSheet({ visible, onClose }: SheetProps) {
  const t = useTx()
  const signOut = useCorvane((account) => account.signOut)
  const { giveUp } = useAccountDeletion()
  const isOffline = useDevices((hub) => hub.isCloudSilent)
  const askCloud = useDevices((hub) => hub.refreshHomeDevices)
  // The network may have gone since anything was read.
  useEffect(() => {
    // Nothing waits for this: the sheet opens with the last known state, and its subtitle follows
    // isCloudSilent if that changes.
    if (visible) void askCloud()
  }, [visible, askCloud])
  const action = useOneAction()

  const leave = () =>
    action.run(true, async () => {
      // This comes before the sign-out and, unlike it, has no catch: if it fails, the user stays
      // signed in and the sheet stays open.
      await giveUp()
      // The account is gone from this phone, whatever the cloud says.
      await signOut().catch(() => {})
      onClose()
    })

  return (
    <ConfirmSheet
      visible={visible}
      title={t('yards.signOut')}
      subtitle={t(isOffline ? 'yards.signOutOffline' : 'yards.signOutHint')}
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
  const { deleteAccount } = useAccountDeletion()
  const yards = useCorvane((account) => account.yards)
  // Only owned gardens are named. With Hill as owner and Pond as a guest, the notice speaks of
  // Hill alone.
  const ownNames = yards.filter(({ role }) => role === 'owner').map(({ name }) => name)
  const names = ownNames.join(t('schedule.listJoin'))
  // Takes precedence over the names: after a failed reading the list may lack a garden, so the
  // notice says that loading failed instead.
  const areUnread = useAreGardensUnread()
  // Confirming is held back while this is true, so that nobody agrees on the strength of a list
  // that is still being read.
  const isReading = useCorvane((account) => account.loadingData)
  const refreshHome = useCorvane((account) => account.refreshHome)
  const hasIrrigation = useHasIrrigation()
  const action = useOneAction()

  // Somebody may have made the user the owner of a garden meanwhile, which would go with the account.
  useEffect(() => {
    if (visible) void refreshHome()
  }, [visible, refreshHome])

  const leave = () =>
    action.run(true, async () => {
      try {
        await deleteAccount()
        onClose()
      } catch (failure) {
        // With the answer lost, the account may be gone. The next attempt then finds out.
        const mayBeDeleted =
          isStatuslessRuntimeUnavailable(failure) ||
          (failure instanceof CorvaneError && failure.code === 'unauthenticated')
        // The failure itself is reported here, because the fixed text below says that the deletion
        // failed, which may not be true in this case.
        if (mayBeDeleted) return report(failure)
        const title = t('yards.deleteAccountFailedTitle')
        report(undefined, { title, message: t('yards.deleteAccountFailedBody') })
      }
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
      canConfirm={!isReading}
      onConfirm={leave}
      onClose={onClose}
    >
      {(ownNames.length > 0 || areUnread) && (
        <Notice
          title={areUnread ? t('yards.loadFailed') : t('yards.deleteAccountGardens', { names })}
          body={t('yards.deleteAccountKeepGardens')}
        />
      )}
      {hasIrrigation && <IrrigationGoesOn />}
    </ConfirmSheet>
  )
}
