// Hands the phone's Wi-Fi to a device nearby that waits for one. Which network that is, the phone knows itself: only the
// password passes here.

import { tx } from '../../../i18n'
import { type EspTouch, espTouch } from '../../../platform/esp-touch'
import { type EspTouchTransportDiagnostics, normalizeEspTouchDiagnostics } from './esp-touch-diagnostics'
import { EspTouchError, normalizeEspTouchError } from './esp-touch-error'

export type EspTouchNetworkInfo = {
  ssid: string
  /** The access point's address: capital hexadecimal digits with colons. */
  bssid: string
}

export type EspTouchResult = {
  acknowledged: true
  deviceIp?: string
  deviceBssid?: string
  transportDiagnostics?: EspTouchTransportDiagnostics
}

/** Only an `interactive` read may ask the user for permission. */
export async function getEspTouchNetworkInfo(
  interactive: boolean,
  phone = espTouch,
): Promise<EspTouchNetworkInfo> {
  return normalized(async () => {
    const native = await permitted(phone, interactive)
    const info = await native.getCurrentWifiInfo()
    const ssid = normalizeNetworkValue(info.ssid)
    const bssid = normalizeBssid(info.bssid)
    if (!ssid || !bssid) throw new EspTouchError('wifi_info_unavailable')
    return { ssid, bssid }
  })
}

export async function startEspTouchProvisioning(password: string, phone = espTouch): Promise<EspTouchResult> {
  return normalized(async () => {
    const native = await permitted(phone, true)
    return normalizeEspTouchResult(await native.startProvisioning(password, 1))
  })
}

export function cancelEspTouchProvisioning(phone = espTouch): void {
  try {
    phone?.cancelProvisioning()
  } catch {
    // A task that can't be ended ends by itself.
  }
}

async function permitted(phone: EspTouch | null, interactive: boolean): Promise<EspTouch> {
  if (!phone) throw new EspTouchError('native_module_unavailable')
  if (await phone.isPermitted()) return phone
  const isGranted =
    interactive &&
    (await phone.requestPermission({
      title: tx('wifiPermission.title'),
      message: tx('wifiPermission.finishesSetup'),
      accept: tx('wifiPermission.allow'),
      refuse: tx('wifiPermission.notNow'),
    }))
  if (!isGranted) throw new EspTouchError('location_permission_denied')
  return phone
}

async function normalized<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work()
  } catch (failure) {
    throw normalizeEspTouchError(failure)
  }
}

export function normalizeEspTouchResult(raw: Record<string, unknown>): EspTouchResult {
  const code = Number(raw.code)
  const transportDiagnostics = normalizeEspTouchDiagnostics(raw.transportDiagnostics)
  if (code !== 200) {
    const message = [raw.message, raw.msg].find((text) => typeof text === 'string' && text !== '')
    const reason = code === -2 ? 'cancelled' : 'no_response'
    throw new EspTouchError(reason, message as string | undefined, transportDiagnostics)
  }
  const deviceIp = normalizeNetworkValue(raw.deviceIp)
  const deviceBssid = normalizeBssid(raw.deviceBssid)
  return {
    acknowledged: true,
    ...(deviceIp && { deviceIp }),
    ...(deviceBssid && { deviceBssid }),
    ...(transportDiagnostics && { transportDiagnostics }),
  }
}

/** Systems put names in double quotes, and have a word for a network that they don't tell. */
function normalizeNetworkValue(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
  if (text === '<unknown ssid>') return null
  const isQuoted = text.length >= 2 && text.startsWith('"') && text.endsWith('"')
  return (isQuoted ? text.slice(1, -1) : text) || null
}

function normalizeBssid(value: unknown): string | null {
  const text = normalizeNetworkValue(value) ?? ''
  return /^[\da-f]{2}(:[\da-f]{2}){5}$/i.test(text) ? text.toUpperCase() : null
}
