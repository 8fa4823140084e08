/*
 * Checks the lines of the detailed error text, with and without diagnostics. The colon in the
 * expected lines is the full-width one that the formatter writes.
 */
import { expect, test } from 'vitest'
import { formatErrorForDisplay } from './error-display'
import { CorvaneError } from './errors'

const labels = {
  errorCode: 'Code',
  serverCode: 'Server code',
  httpStatus: 'Status',
  details: 'Details',
  hint: 'Hint',
  requestId: 'Request',
}
/**
 * Has no server code, details or hint, so their labels must not appear. Its own message '…' isn't
 * shown either.
 */
const missing = new CorvaneError('not_found', '…', { status: 404, requestId: 'r-1' })

test.each([
  { error: missing, includeDiagnostics: false, lines: ['Sorry', 'Code：not_found', 'Request：r-1'] },
  {
    error: missing,
    includeDiagnostics: true,
    lines: ['Sorry', 'Code：not_found', 'Status：404', 'Request：r-1'],
  },
  { error: new Error('broken'), includeDiagnostics: true, lines: ['broken'] },
  { error: new Error('broken'), includeDiagnostics: false, lines: ['Sorry'] },
])('$error.message with diagnostics $includeDiagnostics', ({ error, includeDiagnostics, lines }) => {
  const text = formatErrorForDisplay(error, { fallbackMessage: 'Sorry', includeDiagnostics, labels })
  expect(text.split('\n')).toEqual(lines)
})
