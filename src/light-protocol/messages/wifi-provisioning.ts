// Sending the home network to a light. The texts are the same in every language of the app.

import { encodeUtf8 } from '../utf8'

export const WIFI_PROVISIONING_PHASE_CODES = { idle: 0, applying: 1, connected: 2, failed: 3 } as const
export const WIFI_PROVISIONING_ERROR_CODES = {
  none: 0,
  invalidCredentials: 1,
  applyFailed: 2,
  connectTimeout: 3,
  storageFailed: 4,
  cancelled: 5,
} as const

export type WifiProvisioningPhase = keyof typeof WIFI_PROVISIONING_PHASE_CODES
export type WifiProvisioningErrorName = keyof typeof WIFI_PROVISIONING_ERROR_CODES

/** An open network has an empty password. */
export type WifiNetworkCredentials = { ssid: string; password: string; hidden: boolean }

export type WifiProvisioningState = {
  phase: WifiProvisioningPhase
  flags: number
  remainingSeconds: number
  /** Counts the light's attempts to join a network. */
  attemptId: number
  lastError: WifiProvisioningErrorName
  networkReason: number
  hasCredentials: boolean
  /** A network that the light was sent and has yet to join. */
  hasCandidate: boolean
  wifiConnected: boolean
}

/** Null when the credentials may be sent, else the text that says why not. */
export function validateWifiNetworkCredentials({
  ssid,
  password,
}: Pick<WifiNetworkCredentials, 'ssid' | 'password'>): string | null {
  const ssidBytes = encodeUtf8(ssid)
  const passwordBytes = encodeUtf8(password)
  if (ssidBytes.length < 1 || ssidBytes.length > 32) return 'Wi-Fi 名称需为 1–32 个 UTF-8 字节'
  if (ssidBytes.includes(0)) return 'Wi-Fi 名称不能包含空字符'
  if (passwordBytes.includes(0)) return 'Wi-Fi 密码不能包含空字符'
  if (passwordBytes.length !== 0 && (passwordBytes.length < 8 || passwordBytes.length > 63)) {
    return '密码需为 8–63 个 UTF-8 字节，开放网络可留空'
  }
  return null
}

const errorMessages: Record<WifiProvisioningErrorName, string> = {
  none: '设备未返回配网错误',
  invalidCredentials: 'Wi-Fi 名称或密码格式无效',
  applyFailed: '设备无法应用新的 Wi-Fi 配置',
  connectTimeout: '连接 Wi-Fi 超时，请检查热点和密码',
  storageFailed: '设备保存 Wi-Fi 配置失败',
  cancelled: '配网已取消',
}

export function wifiProvisioningErrorMessage({
  lastError,
  networkReason,
}: Pick<WifiProvisioningState, 'lastError' | 'networkReason'>): string {
  const reason = networkReason === 0 ? '' : `（网络原因码 ${networkReason}）`
  return errorMessages[lastError] + reason
}
