// How every screen tells the user of an error: as a toast, or, where the user can mend it, as an alert that offers to.

import { useCallback } from 'react'
import {
  CorvaneError,
  failureMessage,
  getCorvaneClient,
  isGone,
  originalErrorMessage,
  recordErrorDiagnostic,
  userErrorCode,
} from '../cloud'
import { isOutdatedWish } from '../device-hub/wishes'
import { isOneOf } from '../domain'
import { type MessageKey, tx } from '../i18n'
import { showDialog } from '../platform/dialog'
import { system } from '../platform/system'
import { type ToastAction, type ToastOptions, type ToastVariant, useToastStore } from './toast'

export type ErrorFeedbackOptions = {
  /** Shown in place of any other text. */
  message?: string
  /** For an error that has no text of its own. */
  fallbackMessage?: string
  /** Before the message, in a toast only. */
  title?: string
  variant?: ToastVariant
  action?: ToastAction
  /** The name of what it was about. Where somebody else has deleted that, it's all that there is to say. */
  about?: string
  /** The same for a device. Groups and scenes stay when one of theirs is gone. */
  aboutDevice?: string
  /** For the forms of people who are not signed in: nobody asks them to sign in again. */
  authForm?: boolean
}

/** `preferOriginalMessage` shows the error's own words where it has any. */
export type ErrorFeedbackPreference = { preferOriginalMessage?: boolean }

export type ReportError = (error?: unknown, options?: ErrorFeedbackOptions) => void

/** Gives the function that reports an error. It stays the same one from draw to draw. */
export function useErrorFeedback({
  preferOriginalMessage = false,
}: ErrorFeedbackPreference = {}): ReportError {
  const toasts = useToastStore()
  return useCallback(
    (error, options) => reportError(error, { preferOriginalMessage, ...options }, toasts.getState().notify),
    [toasts, preferOriginalMessage],
  )
}

/** What a button says that leads to the system settings, as far as the app can lead there. */
export const settingsAction: MessageKey = system.mayOpenSettings
  ? 'management.openSystemSettings'
  : 'feedback.howToAllow'

type Notify = (text: string, options?: ToastOptions) => void

const surroundings = {
  showDialog,
  hasSession: async () => (await getCorvaneClient().auth.checkSession()) !== null,
  openSettings: () => system.openSettings(),
  mayOpenSettings: system.mayOpenSettings,
}

let isAlertShown = false

/** For those who report without drawing anything. */
export function reportError(
  error: unknown,
  options: ErrorFeedbackOptions & ErrorFeedbackPreference,
  notify: Notify,
  { showDialog, hasSession, openSettings, mayOpenSettings } = surroundings,
): void {
  // Nobody misses what they no longer want.
  if (isOutdatedWish(error)) return
  recordErrorDiagnostic(error)
  const goneName = goneNameOf(error, options)
  if (goneName !== undefined) {
    tellGone(goneName, notify)
    return
  }
  const message = messageOf(error, options)
  const remedy = remedyOf(error, options)

  if (!remedy || (remedy === 'settings' && !mayOpenSettings)) {
    const { title, variant = variantOf(error), action } = options
    const text = title && title !== message ? tx('common.titled', { title, text: message }) : message
    notify(text, { variant, action })
    return
  }
  if (isAlertShown) return

  async function tryRemedy() {
    isAlertShown = false
    try {
      if (remedy === 'settings') return await openSettings()
      // Once the session is over the sign-in form comes by itself.
      if (await hasSession()) notify(tx('feedback.stillSignedIn'))
    } catch (failure) {
      recordErrorDiagnostic(failure)
      notify(failureMessage(failure), { variant: 'error' })
    }
  }
  const leave = () => {
    isAlertShown = false
  }

  isAlertShown = true
  showDialog({
    title: tx(remedy === 'sign-in' ? 'feedback.signInRequired' : 'feedback.settingsRequired'),
    message,
    buttons: [
      { text: tx('common.cancel'), style: 'cancel', onPress: leave },
      {
        text: tx(remedy === 'sign-in' ? 'feedback.signInAgain' : 'management.openSystemSettings'),
        onPress: tryRemedy,
      },
    ],
    isDismissable: true,
    onDismiss: leave,
  })
}

function goneNameOf(error: unknown, { about, aboutDevice }: ErrorFeedbackOptions): string | undefined {
  if (!isGone(error)) return undefined
  return isOneOf(userErrorCode(error), goneCodes) ? (about ?? aboutDevice) : aboutDevice
}

/** Of what a request was about itself. The last one is the database's. */
const goneCodes = ['not_found', 'gone_meanwhile', 'P0002'] as const

/** What somebody else has removed or deleted. */
export const tellGone = (name: string, notify: Notify) =>
  notify(tx('feedback.goneFromGarden', { name }), { variant: 'warning' })

/** Nothing has failed where somebody asked how to allow it in the browser. */
const variantOf = (error: unknown): ToastVariant =>
  userErrorCode(error) === 'browser_settings_unavailable' ? 'info' : 'error'

function messageOf(error: unknown, options: ErrorFeedbackOptions & ErrorFeedbackPreference) {
  const { message, fallbackMessage, preferOriginalMessage } = options
  if (message) return message
  return preferOriginalMessage
    ? originalErrorMessage(error, fallbackMessage)
    : failureMessage(error, fallbackMessage)
}

/** What would help the user: signing in again, the system settings, or neither. */
function remedyOf(error: unknown, { authForm = false }: ErrorFeedbackOptions) {
  const code = userErrorCode(error) ?? ''
  const hasNoSession = error instanceof CorvaneError && error.code === 'unauthenticated'
  if (!authForm && (hasNoSession || signInCodes.has(code))) return 'sign-in'
  return settingsCodes.has(code) ? 'settings' : null
}

const signInCodes = new Set(['unauthenticated', 'session_not_found', 'refresh_token_not_found'])

const settingsCodes = new Set([
  'ble_permission_denied',
  'ble_permission_blocked',
  'ble_powered_off',
  'permission_denied',
])
