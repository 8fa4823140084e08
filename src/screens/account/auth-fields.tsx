/*
 * Draws the parts of the account forms: the address, the checks of a new password and the consent.
 * None of them keeps state. They show what their props say and hand each change to a callback, so
 * the form around them holds the values. Whether an address is well formed is decided here with
 * `isEmailAddress`, while the two results for a password come ready from the caller.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { EnvelopeSimpleIcon } from 'phosphor-react-native/src/icons/EnvelopeSimple'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { InlineLink } from '../../platform/views/inline-link'
import { darkColors, Field, Pressable, Text } from '../../ui'
import type { RootStackParamList } from '../navigation'
import { isEmailAddress } from './auth-rules'

type AccountFieldProps = {
  account: string
  onChange: (text: string) => void
  /**
   * The return key calls this without taking the focus away, as `submitBehavior` is 'submit'. The
   * caller can then move on to the next field while the keyboard stays up.
   */
  onSubmitEditing?: () => void
  /** Only then a mistake is one: whoever still types the address isn't told. */
  isFinished?: boolean
}

export function AccountField({ account, onChange, onSubmitEditing, isFinished }: AccountFieldProps) {
  const t = useTx()
  // An empty field is not a mistake, nor is one with nothing but white space. 'ana@example' is
  // one, but only once `isFinished` is set. The text itself isn't trimmed on its way to
  // `onChange`, so white space around an address reaches the caller.
  const isWrong = isFinished && account.trim() !== '' && !isEmailAddress(account)
  return (
    <Field
      label={t('auth.emailAddress')}
      icon={EnvelopeSimpleIcon}
      placeholder="name@example.com"
      value={account}
      onChangeText={onChange}
      error={isWrong ? t('yards.invalidEmail') : undefined}
      keyboardType="email-address"
      // What password managers keep beside the password.
      autoComplete="username"
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="next"
      submitBehavior="submit"
      onSubmitEditing={onSubmitEditing}
    />
  )
}

/** Tells while somebody types whether a new password will do. */
export function PasswordStatus({ valid, matched }: { valid: boolean; matched: boolean }) {
  const t = useTx()
  return (
    <View style={styles.checks}>
      <StatusCheck active={valid} label={t('auth.passwordRule')} />
      <StatusCheck active={matched} label={t('auth.passwordsMatch')} />
    </View>
  )
}

/**
 * The row is one element for a screen reader. Tick and colour can't be heard, so the mark carries
 * a label that says whether the rule is met.
 */
function StatusCheck({ active, label }: { active: boolean; label: string }) {
  const t = useTx()
  return (
    <View accessible style={styles.check}>
      <View
        role="img"
        aria-label={t(active ? 'auth.ruleMet' : 'auth.ruleUnmet')}
        style={[styles.mark, active && styles.activeMark]}
      >
        {active && <CheckIcon size={10} weight="bold" color={darkColors.ink950} />}
      </View>
      <Text kind="label" color={active ? 'text' : 'mutedStrong'} style={styles.shrinking}>
        {label}
      </Text>
    </View>
  )
}

type AgreementProps = {
  checked: boolean
  onChange: (checked: boolean) => void
  /**
   * The type is taken from the route's own parameter, so a document that the route doesn't know
   * fails to compile here.
   */
  onOpenDocument: (document: RootStackParamList['LegalDocument']['document']) => void
}

/**
 * Box and sentence both report the opposite of `checked`, and nothing changes until the caller
 * passes the new value back. The two links lie within the sentence but have handlers of their own.
 * The box is 20 wide, and `hitSlop` adds 12 on each side, which makes 44 to touch.
 */
export function Agreement({ checked, onChange, onOpenDocument }: AgreementProps) {
  const t = useTx()
  // The checkbox is read out with the whole sentence. The parts are joined without spaces, just as
  // they stand side by side in the text below, so the translations have to bring their own. A
  // change in the order of the parts has to be made in both places.
  const sentence = [t('auth.agreement'), t('auth.userAgreement'), t('auth.and'), t('auth.privacyPolicy')]
  return (
    <View style={styles.agreement}>
      <Pressable
        role="checkbox"
        aria-checked={checked}
        aria-label={sentence.join('')}
        onPress={() => onChange(!checked)}
        hitSlop={12}
        style={[styles.box, checked && styles.checkedBox]}
      >
        {checked && <CheckIcon size={14} weight="bold" color={darkColors.ink950} />}
      </Pressable>
      <Text onPress={() => onChange(!checked)} style={styles.sentence}>
        {t('auth.agreement')}
        <InlineLink style={styles.link} onPress={() => onOpenDocument('userAgreement')}>
          {t('auth.userAgreement')}
        </InlineLink>
        {t('auth.and')}
        <InlineLink style={styles.link} onPress={() => onOpenDocument('privacyPolicy')}>
          {t('auth.privacyPolicy')}
        </InlineLink>
      </Text>
    </View>
  )
}

const styles = StyleSheet.create({
  checks: { gap: 6 },
  check: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  mark: {
    width: 16,
    height: 16,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: darkColors.muted,
    borderRadius: 8,
  },
  activeMark: { borderColor: darkColors.success, backgroundColor: darkColors.success },
  shrinking: { flexShrink: 1 },
  agreement: { flexDirection: 'row', gap: 10 },
  box: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderColor: darkColors.muted,
    borderRadius: 6,
  },
  checkedBox: { borderColor: darkColors.amberBright, backgroundColor: darkColors.amberBright },
  sentence: { flex: 1 },
  link: { color: darkColors.amberText },
})
