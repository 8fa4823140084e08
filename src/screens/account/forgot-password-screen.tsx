/*
 * Takes an email address and has a code mailed to it, the first step of a password reset. Sending
 * marks the store as recovering before the request goes out, and then the answer and the current
 * session together decide which screen comes next.
 */
import { KeyIcon } from 'phosphor-react-native/src/icons/Key'
import { useState } from 'react'
import { getCorvaneClient } from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvaneStore } from '../../state/account'
import { PrimaryButton, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'
import { AccountField } from './auth-fields'
import { AuthCard, AuthPage } from './auth-page'
import { isEmailAddress, mailCode } from './auth-rules'
import { useAuthRequest } from './use-auth-request'

export function ForgotPasswordScreen({ navigation }: ScreenProps<'ForgotPassword'>) {
  const t = useTx()
  const [email, setEmail] = useState('')
  const { getState } = useCorvaneStore()
  const { isBusy, run } = useAuthRequest(t('auth.sendFailed'))
  // Either false or the text that says what is wrong, so one value both blocks the button and
  // holds back the keyboard's submit key.
  const lack = !isEmailAddress(email) && t('yards.invalidEmail')

  const sendCode = () =>
    run(async (isStillHere) => {
      // Before anything is sent, so that the code can't open the app.
      getState().beginPasswordRecovery()
      const answer = await mailCode(getCorvaneClient().auth.sendEmailOtp(email, { createUser: false }))
      // The answer may arrive after the user has left, and navigating then would pull them away
      // from where they went.
      if (!isStillHere()) return
      const address = email.trim()
      // Whoever has just turned back from the new password has used the only code up.
      const isProven = answer === null && getState().session?.user.email === address.toLowerCase()
      if (isProven) navigation.navigate('ResetPassword', { account: address })
      else navigation.navigate('AuthVerify', { purpose: 'reset', mode: 'email', account: address })
    })

  return (
    <AuthPage
      header={
        <ScreenHeader
          align="leading"
          title={t('auth.forgotTitle')}
          subtitle={t('auth.forgotSubtitle')}
          onBack={navigation.goBack}
        />
      }
    >
      <AuthCard title={t('auth.confirmAccount')} subtitle={t('auth.confirmAccountHint')}>
        <AccountField account={email} onChange={setEmail} onSubmitEditing={() => !lack && sendCode()} />
        <PrimaryButton
          label={t(isBusy ? 'auth.sending' : 'auth.sendCode')}
          icon={KeyIcon}
          isRunning={isBusy}
          whyNot={lack}
          onPress={sendCode}
        />
      </AuthCard>
    </AuthPage>
  )
}
