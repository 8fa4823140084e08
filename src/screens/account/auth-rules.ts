import { cloudFailureMessage, isStatuslessRuntimeUnavailable, userErrorCode } from '../../cloud'
import { validNewPassword } from '../../domain'
import { tx } from '../../i18n'

/** White space around the address doesn't matter. */
export const isEmailAddress = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim())

/** What a new password still lacks; null when it can be saved. */
export function newPasswordLack(password: string, confirmation: string): string | null {
  if (!validNewPassword(password)) {
    return tx('common.titled', { title: tx('auth.password'), text: tx('auth.passwordRule') })
  }
  return confirmation === password ? null : tx('auth.confirmPasswordPlaceholder')
}

export const codeLength = 6

/** The digits of a code as it is typed, or pasted from a mail with whatever stands around them. */
export const codeIn = (text: string) => text.replace(/[^0-9]/g, '').slice(0, codeLength)

/**
 * For a request that mails a code. The service refuses a second mail within a minute, and the code of the first is mostly
 * still good: then there is no answer, which is null.
 */
export async function mailCode<Answer>(
  request: Promise<Answer>,
  isFirstStillGood = async () => true,
): Promise<Answer | null> {
  try {
    return await request
  } catch (failure) {
    if (userErrorCode(failure) !== 'over_email_send_rate_limit' || !(await isFirstStillGood())) throw failure
    return null
  }
}

/** The user's words for whatever goes wrong in the forms of people who are not signed in. */
export const authErrorMessage = (error: unknown) =>
  isStatuslessRuntimeUnavailable(error)
    ? tx('auth.networkAccessRequired')
    : cloudFailureMessage(error, tx('auth.retryLater'))
