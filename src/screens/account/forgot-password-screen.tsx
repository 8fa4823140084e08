import { KeyIcon } from 'phosphor-react-native/src/icons/Key'
import { useState } from 'react'
import { getCorvaneClient } from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { PrimaryButton, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'
import { AccountField } from './auth-fields'
import { AuthCard, AuthPage } from './auth-page'
import { isEmailAddress, mailCode } from './auth-rules'
import { useAuthRequest } from './use-auth-request'

export function ForgotPasswordScreen({ navigation }: ScreenProps<'ForgotPassword'>) {
  const t = useTx()
  const [email, setEmail] = useState('')
  const beginPasswordRecovery = useCorvane((account) => account.beginPasswordRecovery)
  const { isBusy, run } = useAuthRequest(t('auth.sendFailed'))

  const sendCode = () =>
    run(async (isStillHere) => {
      // Before anything is sent, so that the code can't open the app.
      beginPasswordRecovery()
      await mailCode(getCorvaneClient().auth.sendEmailOtp(email, { createUser: false }))
      if (!isStillHere()) return
      navigation.navigate('AuthVerify', { purpose: 'reset', mode: 'email', account: email.trim() })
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
        <AccountField account={email} onChange={setEmail} />
        <PrimaryButton
          label={t(isBusy ? 'auth.sending' : 'auth.sendCode')}
          icon={KeyIcon}
          isRunning={isBusy}
          whyNot={!isEmailAddress(email) && t('yards.invalidEmail')}
          onPress={sendCode}
        />
      </AuthCard>
    </AuthPage>
  )
}
