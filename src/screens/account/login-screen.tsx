/*
 * Signs in with email and password, and leads on to registration, a forgotten password, the code
 * for an unconfirmed address or an unfinished reset. The network is warmed up on mounting and
 * prepared again before each sign-in. Whenever the screen gains focus it settles an earlier
 * password recovery: the first time it reopens the new password if a session was left over, and
 * otherwise it ends the recovery.
 */
import { useFocusEffect } from '@react-navigation/native'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { useCallback, useEffect, useRef, useState } from 'react'
import { StyleSheet, type TextInput, View } from 'react-native'
import {
  getCorvaneClient,
  isSupabaseConfigured,
  prepareSupabaseNetworkForLogin,
  recoverSupabaseNetworkForLoginRetry,
  userErrorCode,
  warmUpSupabaseNetwork,
  withStatuslessNetworkRetry,
} from '../../cloud'
import { useTx } from '../../i18n'
import { SHOW_CONTROLLER_STRIP_PREVIEW } from '../../platform/build-flags'
import { useCorvane, useCorvaneStore } from '../../state/account'
import { PasswordField, PrimaryButton, TextLink } from '../../ui'
import type { ScreenProps } from '../navigation'
import { AccountField } from './auth-fields'
import { AuthBrand, AuthCard, AuthPage, AuthSwitch } from './auth-page'
import { isEmailAddress, mailCode } from './auth-rules'
import { ControllerPreviewLink } from './controller-preview-link'
import { useAuthRequest } from './use-auth-request'

/** The new session opens the tabs by itself: the whole app follows the account. */
export function LoginScreen({ navigation }: ScreenProps<'Login'>) {
  const t = useTx()
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const passwordInput = useRef<TextInput>(null)
  const { isBusy, run } = useAuthRequest(t('auth.signInFailed'))
  const isSessionOver = useCorvane((account) => account.isSessionOver)
  const leavePasswordRecovery = useCorvane((account) => account.leavePasswordRecovery)
  // The address is checked first, so with both fields empty only the email is complained about.
  // Any password that isn't empty passes.
  const lack =
    (!isEmailAddress(email) && t('yards.invalidEmail')) || (!password && t('auth.passwordPlaceholder'))

  useEffect(() => {
    // Only a head start: a failure is ignored because signIn prepares the network itself.
    if (isSupabaseConfigured) warmUpSupabaseNetwork().catch(() => {})
  }, [])

  // The app may have ended before a new password was chosen.
  const account = useCorvaneStore()
  // The ref keeps the value of the first render. A session that opens later, by signing in here,
  // is therefore never taken for an unfinished reset.
  const unfinishedReset = useRef(account.getState().session?.user.email)
  // Whoever turned back from a new password signs in as usual.
  useFocusEffect(
    useCallback(() => {
      // Taken out and cleared before navigating, so that the next focus, on the way back from the
      // new password, goes to the other branch. Without useCallback the effect would run again
      // after each render, such as at every key typed.
      const email = unfinishedReset.current
      unfinishedReset.current = undefined
      if (email) navigation.navigate('ResetPassword', { account: email })
      else leavePasswordRecovery().catch(() => {})
    }, [leavePasswordRecovery, navigation]),
  )

  const signIn = () =>
    run(async (isStillHere) => {
      const { auth } = getCorvaneClient()
      // Stands outside the try, because a failure here says nothing about the account and needs no
      // look at its error code.
      await prepareSupabaseNetworkForLogin()
      try {
        await withStatuslessNetworkRetry(async () => {
          await auth.signInWithPassword({ email, password })
        }, recoverSupabaseNetworkForLoginRetry)
      } catch (failure) {
        // Only an unconfirmed address is dealt with here. Anything else, such as a wrong password,
        // is thrown on to run.
        if (userErrorCode(failure) !== 'email_not_confirmed') throw failure
        // The app may have been closed while they fetched the code from their mail.
        await mailCode(auth.resendSignupEmail(email))
        // The new code is mailed in any case, but only a user who is still on this screen is taken
        // to the place where it is entered.
        if (isStillHere()) {
          navigation.navigate('AuthVerify', { purpose: 'register', mode: 'email', account: email.trim() })
        }
      }
    })

  return (
    <AuthPage>
      <AuthBrand />
      <AuthCard title={t('auth.signIn')} subtitle={isSessionOver ? t('auth.sessionOver') : ''} isPageTitle>
        <AccountField
          account={email}
          onChange={setEmail}
          onSubmitEditing={() => passwordInput.current?.focus()}
          isFinished={password !== ''}
        />
        <View style={styles.password}>
          <PasswordField
            label={t('auth.password')}
            inputRef={passwordInput}
            placeholder={t('auth.passwordPlaceholder')}
            autoComplete="current-password"
            value={password}
            onChangeText={setPassword}
            onSubmitEditing={() => !lack && signIn()}
          />
          <View style={styles.forgot}>
            <TextLink
              label={t('auth.forgotPassword')}
              onPress={() => navigation.navigate('ForgotPassword')}
            />
          </View>
        </View>
        <PrimaryButton
          label={t(isBusy ? 'auth.signingIn' : 'auth.signIn')}
          icon={ShieldCheckIcon}
          isRunning={isBusy}
          whyNot={lack}
          onPress={signIn}
        />
        <AuthSwitch
          prompt={t('auth.noAccount')}
          action={t('auth.registerTitle')}
          onPress={() => navigation.navigate('Register')}
        />
      </AuthCard>
      {SHOW_CONTROLLER_STRIP_PREVIEW && <ControllerPreviewLink />}
    </AuthPage>
  )
}

const styles = StyleSheet.create({
  password: { gap: 12 },
  forgot: { alignItems: 'flex-end' },
})
