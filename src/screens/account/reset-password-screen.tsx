/*
 * Lets the user set a new password as the last step of a recovery. Two local fields give `lack`,
 * which holds back both the button and the keyboard's submit key until they are in order. Saving
 * first updates the password at the service and then completes the recovery through the account
 * store. The screen doesn't navigate after that by itself. The account in the route is only shown,
 * not sent along.
 */
import { LockIcon } from 'phosphor-react-native/src/icons/Lock'
import { useRef, useState } from 'react'
import type { TextInput } from 'react-native'
import { CorvaneError, getCorvaneClient } from '../../cloud'
import { validNewPassword } from '../../domain'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { PasswordField, PrimaryButton, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'
import { PasswordStatus } from './auth-fields'
import { AuthCard, AuthPage } from './auth-page'
import { newPasswordLack } from './auth-rules'
import { useAuthRequest } from './use-auth-request'

export function ResetPasswordScreen({ navigation, route }: ScreenProps<'ResetPassword'>) {
  const t = useTx()
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const confirmationInput = useRef<TextInput>(null)
  // Only the function is taken from the store, as nothing else of the account is shown here.
  const completePasswordRecovery = useCorvane((account) => account.completePasswordRecovery)
  const { isBusy, run } = useAuthRequest(t('auth.saveFailed'))

  const isValid = validNewPassword(password)
  // An empty confirmation never counts as matched, not even beside an empty password.
  const isMatched = confirmation !== '' && confirmation === password
  // The same rule as for registering, so both forms ask the same of a new password.
  const lack = newPasswordLack(password, confirmation)

  // `isStillHere` isn't asked for here: once the password is updated, the recovery is completed
  // even if the form has been closed meanwhile.
  const save = () =>
    run(async () => {
      // The `catch` belongs to the update alone. With `same_password` the work goes on as after a
      // success, while any other failure is thrown again, skips the completion and is reported by
      // `run`.
      await getCorvaneClient()
        .auth.updatePassword(password)
        .catch((failure) => {
          // It is the account's password already, perhaps since an attempt whose answer got lost.
          if (!(failure instanceof CorvaneError && failure.serverCode === 'same_password')) throw failure
        })
      // It has to come second, since a recovery completed before a failed update would leave the
      // old password in place.
      await completePasswordRecovery()
    })

  // The status line appears with the first character of the password, so an untouched form doesn't
  // start with a complaint.
  return (
    <AuthPage
      header={
        <ScreenHeader
          align="leading"
          title={t('auth.newPasswordTitle')}
          subtitle={route.params.account}
          onBack={navigation.goBack}
        />
      }
    >
      <AuthCard title={t('auth.newPasswordCard')} subtitle={t('auth.newPasswordHint')}>
        <PasswordField
          label={t('auth.newPassword')}
          placeholder={t('auth.passwordRule')}
          autoComplete="new-password"
          value={password}
          returnKeyType="next"
          submitBehavior="submit"
          onChangeText={setPassword}
          onSubmitEditing={() => confirmationInput.current?.focus()}
        />
        <PasswordField
          label={t('auth.confirmNewPassword')}
          inputRef={confirmationInput}
          placeholder={t('auth.confirmNewPasswordPlaceholder')}
          autoComplete="new-password"
          value={confirmation}
          onChangeText={setConfirmation}
          onSubmitEditing={() => !lack && save()}
        />
        {password !== '' && <PasswordStatus valid={isValid} matched={isMatched} />}
        <PrimaryButton
          label={t(isBusy ? 'auth.saving' : 'auth.saveAndSignIn')}
          icon={LockIcon}
          isRunning={isBusy}
          whyNot={lack}
          onPress={save}
        />
      </AuthCard>
    </AuthPage>
  )
}
