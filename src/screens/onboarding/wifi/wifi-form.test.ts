/*
 * Runs the Wi-Fi form against a simulated strip, through the hub that the fixture opens.
 * `openForm` brings a form to the point where the strip has told its state; the tests then submit,
 * silence the strip or change its Wi-Fi record directly, and wait for the store to show the
 * result. The last tests check receipts and the phone's network name without a strip.
 */
import { expect, test, vi } from 'vitest'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { getCurrentWifiSsid, normalizeCurrentWifiSsid } from './current-wifi-ssid'
import { createWifiForm, isWifiFormBusy, type WifiFormState } from './wifi-form'
import { stateFromReceipt } from './wifi-state'

async function openForm() {
  const { openApp, strip, radio } = await hubGarden()
  const { hub, addStrip } = await openApp()
  const { id: deviceId } = await addStrip()
  const readPhoneSsid = async () => 'Garden'
  const form = createWifiForm({ deviceId, canEdit: true, execute: hub.execute, readPhoneSsid })
  const state = form.store.getState
  const end = form.start()
  // Looks once right after subscribing, because the store reports only later changes and the
  // wanted state may already be there.
  const until = (isSo: (shown: WifiFormState) => boolean) =>
    finished(
      new Promise<void>((resolve) => {
        const look = () => isSo(state()) && resolve()
        form.store.subscribe(look)
        look()
      }),
    )
  await until(({ isReady }) => isReady)
  expect(state().ssid).toBe('Garden')
  // Sets the password each time, since every submit that gets through empties it.
  const submit = (password: string) => {
    form.store.setState({ password })
    return finished(form.submit())
  }
  return { form, state, end, until, submit, strip, radio, wifi: strip.state.wifi }
}

test('the strip gets a network that it can join, and no password that can’t be one', async () => {
  const { state, until, submit, wifi } = await openForm()
  // Five characters are fewer than the eight that a WPA passphrase needs. The `attemptId` of 0
  // shows that the strip never began an attempt.
  await submit('short')
  expect(state()).toMatchObject({ isRefused: true, password: '' })
  expect(isWifiFormBusy(state())).toBe(false)
  expect(wifi.attemptId).toBe(0)

  await submit('long enough')
  expect(state()).toMatchObject({ isRefused: false, password: '' })
  expect(isWifiFormBusy(state())).toBe(true)
  await until(({ snapshot }) => snapshot.succeeded)
  expect(wifi.stored).toEqual({ ssid: 'Garden', password: 'long enough', hidden: false })
  expect(isWifiFormBusy(state())).toBe(false)
})

test('a link lost meanwhile frees the form, and a new read takes the attempt up again', async () => {
  const { form, state, until, submit, strip, wifi } = await openForm()
  // Long enough that the strip is still trying when the link goes.
  wifi.joinMs = 20_000
  await submit('long enough')
  strip.goSilent()
  await until(({ snapshot }) => snapshot.errorMessage !== null)
  // The last known state keeps its candidate; the error alone makes the form free again.
  expect(state().snapshot.state?.hasCandidate).toBe(true)
  expect(isWifiFormBusy(state())).toBe(false)

  strip.recover()
  await finished(form.readState())
  await until(({ snapshot }) => snapshot.succeeded)
})

// With `attemptId` 0 the strip knows of no attempt, so `readState` asks a second time and the
// error is gone. After a timeout the attempt is still known and its error is told, yet the form is
// ready in both cases.
test.each([
  { change: { attemptId: 0, lastError: 'none' }, told: null },
  { change: { lastError: 'connectTimeout' }, told: expect.any(String) },
] as const)(
  'a strip that gave its attempt up unheard takes a new one after one question: $change',
  async (end) => {
    const { form, state, until, submit, strip, wifi } = await openForm()
    wifi.joinMs = 20_000
    await submit('long enough')
    strip.goSilent()
    await until(({ snapshot }) => snapshot.errorMessage !== null)

    Object.assign(wifi, { candidate: null, joinMs: 0, ...end.change })
    strip.recover()
    await finished(form.readState())
    expect(state()).toMatchObject({ isReady: true, snapshot: { errorMessage: end.told } })
    await submit('long enough')
    await until(({ snapshot }) => snapshot.succeeded)
  },
)

test('leaving gives up a network that the strip still tries', async () => {
  const { form, state, end, submit, wifi } = await openForm()
  wifi.joinMs = 20_000
  await submit('long enough')
  expect(await finished(form.cancelForGood())).toBe(true)
  expect(state().isCancelling).toBe(false)

  await submit('long enough')
  expect(wifi.candidate).not.toBeNull()
  end()
  // `end` doesn't wait for the controller to close, so the candidate disappears a little later.
  await vi.waitFor(() => expect(wifi.candidate).toBeNull())
  expect(wifi.stored).toBeNull()
})

test('a receipt without a usable state is no answer', () => {
  const state = { phase: 'idle', lastError: 'none', flags: 0, remainingSeconds: 0, attemptId: 0 }
  const receipt = { operationId: 'o', route: 'ble', status: 'confirmed' } as const
  expect(stateFromReceipt({ ...receipt, result: { ...state, networkReason: 0 } }).phase).toBe('idle')
  // This result lacks `networkReason`, which makes the whole state unusable.
  expect(() => stateFromReceipt({ ...receipt, result: state })).toThrow('did not return')
  expect(() => stateFromReceipt({ ...receipt, status: 'accepted', errorCode: 'late' })).toThrow('late')
})

// Spaces go before quotes, so '"Garden" ' loses both. A lone quote is shorter than two characters
// and stays a name.
test.each([
  ['"Garden" ', 'Garden'],
  ['""', null],
  ['<unknown ssid>', null],
  ['WLAN', null],
  [null, null],
  ['"', '"'],
])('the phone’s Wi-Fi %j is called %j', (raw, ssid) => {
  expect(normalizeCurrentWifiSsid(raw)).toBe(ssid)
})

test('only somebody who asked for the name is asked for permission', async () => {
  const requestPermission = vi.fn(async () => false)
  const phone = {
    isPermitted: async () => false,
    requestPermission,
    currentNetwork: async () => ({ ssid: 'Garden', bssid: null }),
  }
  expect(await getCurrentWifiSsid(false, phone)).toBeNull()
  expect(requestPermission).not.toHaveBeenCalled()
  await expect(getCurrentWifiSsid(true, phone)).rejects.toThrow('wifi_ssid_permission_denied')
  // Null has to be passed explicitly: undefined would bring in the phone's real module by default.
  await expect(getCurrentWifiSsid(true, null)).rejects.toThrow('wifi_info_native_module_unavailable')
})
