/*
 * Checks which words the user gets for a failed receipt, following it through the making of the
 * error to its translation. The expected texts are looked up by key, so rewording a message breaks
 * nothing. In the last case, the English fallback must not reach the user.
 */
import { expect, test } from 'vitest'
import { tx } from '../../../i18n'
import { receiptFailure } from '../../../state/receipt-failure'
import { humanError } from './human-error'

test.each([
  {
    what: 'a code that is known counts for more than the words beside it',
    receipt: { errorCode: 'runtime_unavailable', errorMessage: 'Failed to fetch' },
    text: tx('feedback.networkUnavailable'),
  },
  {
    what: 'where no way was open, the message tells why',
    receipt: { errorCode: 'control_route_unavailable', errorMessage: 'ble_powered_off' },
    text: tx('feedback.bluetoothOff'),
  },
  {
    what: 'a receipt without a reason',
    receipt: {},
    text: tx('feedback.operationFailed'),
  },
])('$what', ({ receipt, text }) => {
  const failure = receiptFailure({ status: 'failed', ...receipt }, 'The device did not confirm the command')
  expect(humanError(failure)).toBe(text)
})
