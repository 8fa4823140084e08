/*
 * Takes the code that was mailed to an address and has the service check it, either to finish a
 * registration or to begin a password reset. `purpose` decides which kind of code is checked,
 * which kind of mail is sent again and what follows. Typed text passes through `codeIn` before it
 * becomes state, so the code never holds anything but digits, six at most. Checking and mailing
 * run as separate requests, each with its own message for a failure.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { useRef, useState } from 'react'
import { StyleSheet, TextInput, View } from 'react-native'
import { getCorvaneClient, isStatuslessRuntimeUnavailable } from '../../cloud'
import { useTx } from '../../i18n'
import { darkColors, PrimaryButton, radii, ScreenHeader, Text, TextLink } from '../../ui'
import type { ScreenProps } from '../navigation'
import { AuthPage, AuthSwitch } from './auth-page'
import { codeIn, codeLength, mailCode } from './auth-rules'
import { useAuthRequest } from './use-auth-request'
import { useCountdown } from './use-countdown'

const secondsBetweenMails = 60

export function AuthVerifyScreen({ navigation, route }: ScreenProps<'AuthVerify'>) {
  const { purpose, account } = route.params
  const t = useTx()
  const [code, setCode] = useState('')
  const verification = useAuthRequest(t('auth.verifyFailed'))
  // A text while digits are missing, false once there are six; more can't occur. The button shows
  // it as the reason why it can't be pressed, and the keyboard's submit checks it too, since that
  // doesn't pass through the button.
  const lack = code.length !== codeLength && t('auth.codeLength', { count: codeLength })

  const verify = () =>
    verification.run(async (isStillHere) => {
      // Has to fit the mail that the code came with: `resendSignupEmail` for a registration,
      // `sendEmailOtp` for a reset, as in `SendAgain`.
      const type = purpose === 'register' ? 'signup' : 'email'
      // A refused code throws here, so nobody gets to the new password without a valid one.
      // `replace` then takes this screen off the stack, and going back doesn't lead to a code that
      // is used up.
      await getCorvaneClient().auth.verifyEmailOtp(account, code, type)
      // After a registration the whole app follows the new session.
      if (purpose === 'reset' && isStillHere()) navigation.replace('ResetPassword', { account })
    })

  return (
    <AuthPage
      header={
        <ScreenHeader
          align="leading"
          title={t('auth.enterCode')}
          subtitle={t('auth.verifyAccountShort')}
          onBack={navigation.goBack}
        />
      }
    >
      <View style={styles.sent}>
        <ShieldCheckIcon size={32} color={darkColors.amberText} />
        <View style={styles.texts}>
          <Text kind="section" role="heading" style={styles.centered}>
            {t('auth.codeSentTitle')}
          </Text>
          <Text style={styles.centered}>{t('auth.codeSentToEmail')}</Text>
          <Text isStrong color="text" style={styles.centered}>
            {account}
          </Text>
        </View>
      </View>
      <TextInput
        aria-label={t('auth.enterCode')}
        autoFocus
        // The phone offers the code from the mail.
        autoComplete="one-time-code"
        keyboardType="number-pad"
        placeholder="000000"
        placeholderTextColor={darkColors.muted}
        selectionColor={darkColors.amber}
        // The next code replaces one that didn't do.
        selectTextOnFocus
        value={code}
        onChangeText={(text) => setCode(codeIn(text))}
        onSubmitEditing={() => !lack && verify()}
        style={styles.code}
      />
      <PrimaryButton
        label={t(verification.isBusy ? 'auth.verifying' : 'auth.finishVerify')}
        icon={CheckIcon}
        isRunning={verification.isBusy}
        whyNot={lack}
        onPress={verify}
      />
      <View style={styles.again}>
        <SendAgain {...route.params} />
      </View>
      {/* An answer may have got lost, and whoever is confirmed gets no more mails. */}
      {purpose === 'register' && (
        <AuthSwitch
          prompt={t('auth.isConfirmed')}
          action={t('auth.backToSignIn')}
          onPress={() => navigation.popTo('Login')}
        />
      )}
    </AuthPage>
  )
}

/**
 * A component of its own, so that the ticking countdown renders just this link again and not the
 * field with the code.
 */
function SendAgain({ purpose, account }: ScreenProps<'AuthVerify'>['route']['params']) {
  const t = useTx()
  const { seconds, restart } = useCountdown(secondsBetweenMails)
  const mail = useAuthRequest(t('auth.sendFailed'))
  // Remembers from one press to the next that an answer was lost. It's a ref because nothing on
  // the screen shows it.
  const mayBeMailed = useRef(false)

  const send = () =>
    mail.run(async () => {
      const { auth } = getCorvaneClient()
      // Nobody reads the answer, so its type is left open. `createUser: false` keeps a reset from
      // opening an account for an unknown address.
      const request: Promise<unknown> =
        purpose === 'register'
          ? auth.resendSignupEmail(account)
          : auth.sendEmailOtp(account, { createUser: false })
      // Without an answer the mail may be on its way all the same, and another one is refused for a minute.
      const noteLoss = (failure: unknown) => {
        // Say the first press loses its connection: this is set, and the failure is still shown.
        // The second press is refused with 'over_email_send_rate_limit', `mailCode` finds this set
        // and gives null, and the mail counts as sent. Without it, the user would read of a
        // failure with a good code in the mailbox.
        if (isStatuslessRuntimeUnavailable(failure)) mayBeMailed.current = true
        throw failure
      }
      // The ref is read through a function, at the moment of a refusal, and not when the request
      // begins.
      await mailCode(request.catch(noteLoss), async () => mayBeMailed.current)
      // Reached only when a mail was sent or counts as sent. The note is cleared, so a later
      // refusal without a lost answer is shown again, and the link is locked for another
      // countdown.
      mayBeMailed.current = false
      restart()
    })

  return (
    <TextLink
      label={seconds > 0 ? t('auth.resendIn', { count: seconds }) : t('auth.resend')}
      disabled={seconds > 0 || mail.isBusy}
      onPress={send}
    />
  )
}

const styles = StyleSheet.create({
  sent: { alignItems: 'center', gap: 14, paddingTop: 24 },
  texts: { alignSelf: 'stretch', gap: 2 },
  centered: { textAlign: 'center' },
  code: {
    minHeight: 64,
    borderRadius: radii.md,
    fontSize: 28,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
    letterSpacing: 10,
    // The last digit has its space, too.
    paddingLeft: 10,
    textAlign: 'center',
    color: darkColors.text,
    backgroundColor: darkColors.cardPrimary,
  },
  again: { alignItems: 'center' },
})
