/*
 * Drives the toast store through its own functions, with neither React nor timers. Every test
 * makes a new store, so ids start at 1 again.
 */
import { expect, test, vi } from 'vitest'
import { createToastStore, type ToastOptions } from './toast'

const action = { label: 'Retry', onPress: vi.fn() }

// Without options the variant is success, which brings its 1900 ms. A duration that is given wins
// over the variant's: 6000 instead of 5000 for the error.
test.each<{ options?: ToastOptions; toast: object }>([
  { toast: { variant: 'success', durationMs: 1900, action: null } },
  { options: { variant: 'info' }, toast: { variant: 'info', durationMs: 1900 } },
  { options: { variant: 'warning' }, toast: { variant: 'warning', durationMs: 5000 } },
  { options: { variant: 'error', durationMs: 6000, action }, toast: { durationMs: 6000, action } },
])('a toast with $options becomes $toast', ({ options, toast }) => {
  const toasts = createToastStore()
  toasts.getState().notify('Saved', options)
  expect(toasts.getState().toast).toMatchObject({ id: 1, text: 'Saved', ...toast })
})

test('the timer of an older toast leaves the newer one alone', () => {
  const toasts = createToastStore()
  const { notify, clearToast } = toasts.getState()
  notify('Pump failed', { variant: 'error' })
  notify('Saved')

  // This is what the first toast's late timer would do: id 1 no longer matches the toast shown,
  // which has id 2.
  clearToast(1)
  expect(toasts.getState().toast).toMatchObject({ id: 2, text: 'Saved' })
  clearToast(2)
  expect(toasts.getState().toast).toBeNull()

  notify('Saved')
  clearToast()
  expect(toasts.getState().toast).toBeNull()
})

test('an overlay leaves the count once', () => {
  const toasts = createToastStore()
  const release = toasts.getState().mountOverlay()
  toasts.getState().mountOverlay()

  release()
  // The second call finds the overlay already released, so the count goes 2, 1, 1 and the other
  // overlay stays counted.
  release()
  expect(toasts.getState().overlayCount).toBe(1)
})
