/*
 * Checks which errors become a toast, which open an alert with a remedy, and what pressing its
 * buttons leads to. Toasts, dialogs and remedies are replaced by fakes that write into three
 * lists, which are emptied before each test. Whether an alert is open is remembered inside the
 * tested module and outlives a test, so a test that opens one also has to leave it, or later
 * alerts would be swallowed.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { CorvaneError, clearErrorDiagnostics, getErrorDiagnostics } from '../cloud'
import { bootstrapI18n, tx } from '../i18n'
import type { Dialog } from '../platform/dialog'
import { type ErrorFeedbackOptions, type ErrorFeedbackPreference, reportError } from './error-feedback'

let toasts: { text: string; variant?: string }[]
let dialogs: Dialog[]
let done: string[]

beforeAll(() => bootstrapI18n())

// New arrays are assigned, so the fakes must look the variables up when called instead of keeping
// a reference.
beforeEach(() => {
  toasts = []
  dialogs = []
  done = []
  clearErrorDiagnostics()
})

/**
 * By default the session is really over, and the settings can be opened.
 */
const surroundings = {
  showDialog: (dialog: Dialog) => void dialogs.push(dialog),
  hasSession: async () => {
    done.push('asked for the session')
    return false
  },
  openSettings: async () => void done.push('settings'),
  mayOpenSettings: true,
}

/**
 * Calls `reportError` directly, without the hook, and keeps only the text and variant of each
 * toast.
 */
const report = (
  error: unknown,
  options: ErrorFeedbackOptions & ErrorFeedbackPreference = {},
  around = surroundings,
) => reportError(error, options, (text, { variant } = {}) => void toasts.push({ text, variant }), around)

/**
 * Presses a button of the newest dialog and hands back what its handler returns, so that a test
 * can await the remedy. Without such a button it does nothing.
 */
const press = (text: string) =>
  dialogs
    .at(-1)
    ?.buttons.find((button) => button.text === text)
    ?.onPress?.()

const serviceFault = new CorvaneError('internal_error', 'Invalid App scene response')
const sessionError = new CorvaneError('unauthenticated', 'no session')

// Feedback texts stand here as keys, because the table is built before `beforeAll` has set up the
// translations; the test body looks them up. A title equal to the message isn't repeated before
// it.
test.each<[string, unknown, ErrorFeedbackOptions & ErrorFeedbackPreference, string]>([
  ['a title and a message', undefined, { title: 'Porch', message: 'Out of reach' }, 'Porch: Out of reach'],
  ['a title that says all', new Error('boom'), { title: 'No luck', fallbackMessage: 'No luck' }, 'No luck'],
  ['an unknown error', new Error('boom'), {}, 'feedback.operationFailed'],
  ['an unknown error with a text for it', new Error('boom'), { fallbackMessage: 'No luck' }, 'No luck'],
  ['a fault inside the service', serviceFault, { fallbackMessage: 'No luck' }, 'No luck'],
  ['one without a text for it', serviceFault, {}, 'feedback.operationFailed'],
  ['a known code', new Error('ble_not_connected'), {}, 'feedback.deviceDisconnected'],
  ['the error’s own words', new Error('boom'), { preferOriginalMessage: true }, 'boom'],
  ['no words of its own', new Error(' '), { preferOriginalMessage: true }, 'feedback.operationFailed'],
  ['a lost session in a sign-in form', sessionError, { authForm: true }, 'feedback.sessionExpired'],
])('%s is a toast', (_, error, options, text) => {
  report(error, options)
  const expected = text.startsWith('feedback.') ? tx(text as 'feedback.operationFailed') : text
  expect(toasts).toEqual([{ text: expected, variant: 'error' }])
  expect(dialogs).toEqual([])
  // Only the first row reports no error, and so leaves no diagnostic.
  expect(getErrorDiagnostics()).toHaveLength(error ? 1 : 0)
})

test('of what somebody else has removed only that is told, by its name', () => {
  const gone = [
    new CorvaneError('not_found', 'No such group'),
    new CorvaneError('internal_error', 'No', { serverCode: 'device_binding_missing' }),
    Object.assign(new Error('gone_meanwhile'), { code: 'gone_meanwhile' }),
  ]
  const message = 'No luck'
  for (const failure of gone) report(failure, { title: 'Not saved', message, aboutDevice: 'Pergola' })
  const isGone = { text: tx('feedback.goneFromGarden', { name: 'Pergola' }), variant: 'warning' }
  expect(toasts).toEqual([isGone, isGone, isGone])

  // A group stays there without one of its lights.
  toasts = []
  // With `about` alone, a missing device binding is an ordinary failure, as the group itself still
  // exists. The other three codes speak of the group, hence the single error toast among them. The
  // last report shows that names change nothing for an error of another kind.
  gone.push(new CorvaneError('not_found', 'No such member', { serverCode: 'P0002' }))
  for (const failure of gone) report(failure, { message, about: 'Pergola' })
  report(new Error('boom'), { message, about: 'Pergola', aboutDevice: 'Pergola' })
  const hasFailed = { text: message, variant: 'error' }
  expect(toasts).toEqual([isGone, hasFailed, isGone, isGone, hasFailed])
})

test('a lost session offers to sign in again', async () => {
  report(sessionError, { title: 'ignored' })
  expect(dialogs[0]).toMatchObject({
    title: tx('feedback.signInRequired'),
    message: tx('feedback.sessionExpired'),
    isDismissable: true,
  })
  // Pressing also marks the alert as left. No toast follows when the session is over, as the
  // sign-in form then appears by itself.
  await press(tx('feedback.signInAgain'))
  expect(done).toEqual(['asked for the session'])
  expect(toasts).toEqual([])
})

test('a session that holds all the same, or may, stays', async () => {
  report(sessionError, {}, { ...surroundings, hasSession: async () => true })
  await press(tx('feedback.signInAgain'))
  const unavailable = new CorvaneError('runtime_unavailable', 'silence')
  // A check that fails proves nothing about the session, so the failure is told instead.
  report(sessionError, {}, { ...surroundings, hasSession: () => Promise.reject(unavailable) })
  await press(tx('feedback.signInAgain'))
  expect(toasts.map(({ text }) => text)).toEqual([
    tx('feedback.stillSignedIn'),
    tx('feedback.networkUnavailable'),
  ])
})

test('there is one alert at a time, until it is left in whatever way', () => {
  const bluetoothOff = () => new Error('ble_powered_off')
  const ways = [
    () => press(tx('common.cancel')),
    () => dialogs.at(-1)?.onDismiss?.(),
    () => press(tx('management.openSystemSettings')),
  ]

  for (const [count, leave] of ways.entries()) {
    // `authForm` holds back only the offer to sign in; the one to open the settings still comes.
    report(bluetoothOff(), { authForm: true })
    // This and the next report meet an open alert and are dropped, without even a toast.
    report(sessionError)
    report(bluetoothOff())
    expect(dialogs).toHaveLength(count + 1)
    expect(dialogs.at(-1)?.title).toBe(tx('feedback.settingsRequired'))
    // Not awaited: each way frees the alert before anything asynchronous, so the next round can
    // open its own.
    leave()
  }
  expect(done).toEqual(['settings'])
  expect(toasts).toEqual([])

  report(new Error('boom'))
  expect(toasts).toHaveLength(1)
})

test('a remedy that fails is told too', async () => {
  const openSettings = async () => {
    throw new Error('system_settings_unavailable')
  }
  report(new Error('permission_denied'), {}, { ...surroundings, openSettings })
  await press(tx('management.openSystemSettings'))
  expect(toasts).toEqual([{ text: tx('feedback.operationFailed'), variant: 'error' }])
  // One for the missing permission, one for the settings that didn't open.
  expect(getErrorDiagnostics()).toHaveLength(2)
})

// Where the app can't open the settings, an alert would have no remedy to offer, so the same error
// becomes a toast. The second one is only "info", since it answers a question and reports no
// failure.
test('a browser’s settings are explained, and never offered', () => {
  const inBrowser = { ...surroundings, mayOpenSettings: false }
  report(new Error('ble_powered_off'), {}, inBrowser)
  report(new Error('browser_settings_unavailable'), {}, inBrowser)
  expect(dialogs).toEqual([])
  expect(toasts).toEqual([
    { text: tx('feedback.bluetoothOff'), variant: 'error' },
    { text: tx('feedback.allowInBrowser'), variant: 'info' },
  ])
})
