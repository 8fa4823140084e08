/*
 * Collects an e-mail address, a new password typed twice and the consent, then signs the user up
 * and leads on to the screen that asks for the mailed code. The fields live in local state, and
 * one value derived from them, `lack`, tells what still stands in the way. Both the button and the
 * keyboard's submit key go by it. The request goes through `useAuthRequest`, which runs one at a
 * time and reports what is thrown.
 */
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { useRef, useState } from 'react'
import type { TextInput } from 'react-native'
import { getCorvaneClient, userErrorCode } from '../../cloud'
import { validNewPassword } from '../../domain'
import { useTx } from '../../i18n'
import { PasswordField, PrimaryButton, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'
import { AccountField, Agreement, PasswordStatus } from './auth-fields'
import { AuthCard, AuthPage, AuthSwitch } from './auth-page'
import { isEmailAddress, mailCode, newPasswordLack } from './auth-rules'
import { useAuthRequest } from './use-auth-request'

export function RegisterScreen({ navigation }: ScreenProps<'Register'>) {
  const t = useTx()
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const [isAccepted, setIsAccepted] = useState(false)
  // Submitting the e-mail field moves the focus to the password, and submitting that moves it to
  // the confirmation.
  const passwordInput = useRef<TextInput>(null)
  const confirmationInput = useRef<TextInput>(null)
  const { isBusy, run } = useAuthRequest(t('auth.registerFailed'))

  const isValid = validNewPassword(password)
  // Two empty fields are equal, yet nothing has been confirmed by then.
  const isMatched = confirmation !== '' && confirmation === password
  // The first thing that is missing, in the order of the form, or false when nothing is. With a
  // good address and matching passwords but no consent, it's the text of `auth.agreeFirst`.
  const lack =
    (!isEmailAddress(email) && t('yards.invalidEmail')) ||
    newPasswordLack(password, confirmation) ||
    (!isAccepted && t('auth.agreeFirst'))

  // It checks nothing itself, so whoever calls it has to look at `lack` first.
  const register = () =>
    run(async (isStillHere) => {
      // Fetched inside `run`, so that a failure to get the client is reported like one of the
      // request.
      const { auth } = getCorvaneClient()
      // The first mail's code confirms the password of then, which the service knows.
      const isSamePassword = () =>
        auth.signInWithPassword({ email, password }).then(
          () => true,
          (failure) => userErrorCode(failure) === 'email_not_confirmed',
        )
      // The sign-up is under way as soon as this line runs, while the password check is handed
      // over as a function and costs a request only if it's called. A sign-in refused with
      // `email_not_confirmed` counts as the same password there.
      const answer = await mailCode(auth.signUpWithEmail({ email, password }), isSamePassword)
      // With a session in the answer the whole app follows the account.
      if (answer?.emailConfirmationRequired === false || !isStillHere()) return
      // An answer that is missing altogether also leads here, since only an explicit false stops
      // above.
      navigation.navigate('AuthVerify', { purpose: 'register', mode: 'email', account: email.trim() })
    })

  // `submitBehavior="submit"` keeps the password field from losing focus by itself, so the
  // keyboard stays up while the focus moves on.
  return (
    <AuthPage
      header={
        <ScreenHeader
          align="leading"
          title={t('auth.registerTitle')}
          subtitle={t('auth.registerSubtitle')}
          onBack={navigation.goBack}
        />
      }
    >
      <AuthCard title={t('auth.registerCardTitle')}>
        <AccountField
          account={email}
          onChange={setEmail}
          onSubmitEditing={() => passwordInput.current?.focus()}
          isFinished={password !== ''}
        />
        <PasswordField
          label={t('auth.setPassword')}
          inputRef={passwordInput}
          placeholder={t('auth.passwordRule')}
          autoComplete="new-password"
          returnKeyType="next"
          submitBehavior="submit"
          value={password}
          onChangeText={setPassword}
          onSubmitEditing={() => confirmationInput.current?.focus()}
        />
        <PasswordField
          label={t('auth.confirmPassword')}
          inputRef={confirmationInput}
          placeholder={t('auth.confirmPasswordPlaceholder')}
          autoComplete="new-password"
          value={confirmation}
          onChangeText={setConfirmation}
          onSubmitEditing={() => !lack && register()}
        />
        {password !== '' && <PasswordStatus valid={isValid} matched={isMatched} />}
        <Agreement
          checked={isAccepted}
          onChange={setIsAccepted}
          onOpenDocument={(document) => navigation.navigate('LegalDocument', { document })}
        />
        <PrimaryButton
          label={t(isBusy ? 'auth.creating' : 'auth.registerTitle')}
          icon={ShieldCheckIcon}
          isRunning={isBusy}
          whyNot={lack}
          onPress={register}
        />
        <AuthSwitch
          prompt={t('auth.hasAccount')}
          action={t('auth.backToSignIn')}
          onPress={() => navigation.popTo('Login')}
        />
      </AuthCard>
    </AuthPage>
  )
}
