// Turns any error into one sentence for the user.

import { isPlainRecord } from '../../domain'
import { hasText, type MessageKey, tx } from '../../i18n'
import { system } from '../../platform/system'
import { CorvaneError } from './errors'

/**
 * Several codes share one message key, so a message doesn't tell which code led to it. The entry
 * for `permission_denied` is chosen while the map is built: `system.mayOpenSettings` is read once,
 * at load, and a later change of it wouldn't alter the message.
 */
const messageKeys = new Map<string, MessageKey>([
  ['unauthenticated', 'feedback.sessionExpired'],
  ['session_not_found', 'feedback.sessionExpired'],
  ['refresh_token_not_found', 'feedback.sessionExpired'],
  ['invalid_credentials', 'feedback.invalidCredentials'],
  ['invalid_login_credentials', 'feedback.invalidCredentials'],
  ['email_not_confirmed', 'feedback.emailNotConfirmed'],
  ['user_already_exists', 'feedback.accountExists'],
  ['email_exists', 'feedback.accountExists'],
  ['otp_disabled', 'feedback.accountUnknown'],
  ['otp_expired', 'feedback.codeInvalid'],
  ['over_request_rate_limit', 'feedback.tooManyRequests'],
  ['over_email_send_rate_limit', 'feedback.tooManyRequests'],
  ['forbidden', 'feedback.forbidden'],
  ['guest_read_only', 'yards.guestReadonly'],
  ['workspace_scope_changed', 'feedback.roleChanged'],
  ['cloud_binding_owner_required', 'feedback.ownerRequired'],
  ['device_settings_owner_required', 'feedback.ownerRequired'],
  ['runtime_unavailable', 'feedback.networkUnavailable'],
  ['network_error', 'feedback.networkUnavailable'],
  ['bad_request', 'feedback.invalidInput'],
  ['not_found', 'feedback.notFound'],
  ['device_not_found', 'feedback.deviceNotFound'],
  ['device_binding_missing', 'feedback.deviceNotFound'],
  ['device_already_bound', 'feedback.alreadyBound'],
  ['device_identity_ambiguous', 'feedback.identityAmbiguous'],
  ['cloud_previous_command_unresolved', 'feedback.operationPending'],
  ['cloud_command_ambiguous', 'feedback.operationPending'],
  ['command_ambiguous', 'feedback.operationPending'],
  ['effect_profile_changed', 'feedback.conflict'],
  ['effect_topology_changed', 'feedback.conflict'],
  ['recipe_topology_or_profile_changed', 'feedback.conflict'],
  ['light_cloud_music_white_unsupported', 'feedback.invalidInput'],
  ['conflict', 'feedback.conflict'],
  ['revision_conflict', 'feedback.conflict'],
  ['changed_meanwhile', 'feedback.changedMeanwhile'],
  ['changed_before_press', 'feedback.changedBeforePress'],
  ['effect_revision_conflict', 'feedback.changedBeforePress'],
  ['light_group_revision_conflict', 'feedback.changedBeforePress'],
  ['deleted_meanwhile', 'feedback.deletedMeanwhile'],
  ['gone_meanwhile', 'feedback.goneMeanwhile'],
  ['timezone_conflict', 'feedback.timeZoneChanged'],
  ['shadow.apply_in_flight', 'feedback.operationPending'],
  ['controller_not_found', 'feedback.deviceNotFound'],
  ['controller_operation_in_progress', 'feedback.operationPending'],
  ['controller_group_request_unconfirmed', 'controllerCloud.groupUncertain'],
  ['controller_lighting_unavailable', 'controllerCloud.lightingUnavailable'],
  ['ble_operation_timeout', 'feedback.deviceTimeout'],
  ['ble_connection_timeout', 'feedback.deviceTimeout'],
  ['ble_device_taken', 'feedback.deviceTaken'],
  ['ble_connection_pool_full', 'feedback.phoneFull'],
  ['ble_command_superseded', 'light.errSuperseded'],
  ['ble_not_connected', 'feedback.deviceDisconnected'],
  ['ble_connected_session_required', 'feedback.deviceDisconnected'],
  ['ble_binding_missing', 'feedback.deviceDisconnected'],
  ['tidro_ble_binding_missing', 'feedback.deviceDisconnected'],
  ['ble_device_not_found', 'feedback.deviceDisconnected'],
  ['ble_permission_denied', 'feedback.bluetoothPermission'],
  ['ble_permission_blocked', 'feedback.bluetoothPermission'],
  ['ble_powered_off', 'feedback.bluetoothOff'],
  ['permission_denied', system.mayOpenSettings ? 'feedback.permissionRequired' : 'feedback.allowInBrowser'],
  ['browser_settings_unavailable', 'feedback.allowInBrowser'],
  ['phone_storage_full', 'feedback.storageFull'],
])

// Some failures come with a sentence of the app's own, which is always Chinese.
const sentenceKeys = new Map<string, MessageKey>([
  ['登录状态已失效，请重新登录', 'feedback.sessionExpired'],
  ['没有权限执行此操作', 'feedback.forbidden'],
  ['请求的数据不存在', 'feedback.notFound'],
  ['数据已存在或发生冲突', 'feedback.conflict'],
  ['请求过于频繁，请稍后再试', 'feedback.tooManyRequests'],
  ['网络或服务暂时不可用', 'feedback.networkUnavailable'],
  ['请求失败', 'feedback.operationFailed'],
  ['控制器命令执行失败', 'controllerCloud.failed'],
  ['控制器总控执行失败', 'controllerCloud.failed'],
  ['上一操作仍在执行，已重新查询状态', 'feedback.operationPending'],
  ['原操作尚未确认，请先刷新或重试原操作', 'feedback.operationPending'],
  ['原请求尚未确认，请先重试原操作', 'feedback.operationPending'],
  ['控制器已不在当前庭院中', 'feedback.deviceNotFound'],
  ['访客仅可查看定时', 'feedback.forbidden'],
  ['控制器定时正在保存，请稍候', 'feedback.operationPending'],
  ['定时版本缺失，请重新读取', 'feedback.conflict'],
  ['上次控制器定时提交结果尚未确认，请先重试上次提交', 'feedback.operationPending'],
])

/** The code by which the user's message is found; null for an error that has none. */
export function userErrorCode(error: unknown): string | null {
  // The server's code goes first because it is the narrower of the two. It may have no message of
  // its own, which is why `userErrorMessage` tries `error.code` again afterwards.
  if (error instanceof CorvaneError) return error.serverCode ?? error.code
  // This has to come before the text is tested as a code: a message such as "disk is full" has
  // spaces, fails `isCode` and would end as null.
  if (isStorageFull(error)) return 'phone_storage_full'
  // A record's code is returned even if no message is known for it, unlike the bare text below.
  if (isPlainRecord(error) && typeof error.code === 'string') return error.code
  const text = textOf(error)
  // A single ordinary word also looks like a code, so text counts as one only if a message exists
  // for it. Otherwise the result is null and the text can still be looked up as a sentence.
  return isCode(text) && (messageKeys.has(text) || deviceErrorKey(text)) ? text : null
}

/**
 * The default fallback is worked out at each call that omits it, so `tx` runs then and not once at
 * load.
 */
export function userErrorMessage(error: unknown, fallback = tx('feedback.operationFailed')): string {
  const code = userErrorCode(error)
  // The order runs from the most specific to the least. A `CorvaneError` with code
  // `unauthenticated` and server code `PGRST303` finds nothing under `PGRST303`, then finds
  // `feedback.sessionExpired` under its own code. Sentences come last and need the whole text to
  // match, so `new Error('请求失败')`, which has no code, ends at `feedback.operationFailed`.
  const key =
    messageKeys.get(code ?? '') ??
    (error instanceof CorvaneError ? messageKeys.get(error.code) : undefined) ??
    deviceErrorKey(code) ??
    sentenceKeys.get(textOf(error))
  return key ? tx(key) : fallback
}

/** For work that adds no device: to `userErrorMessage`, every fault inside the service is one of adding a device. */
export const failureMessage = (error: unknown, fallback = tx('feedback.operationFailed')): string =>
  userErrorCode(error) === 'internal_error' ? fallback : userErrorMessage(error, fallback)

/** Prefers the error's own words. A code isn't words, and a sentence of the app's is translated. */
export function originalErrorMessage(error: unknown, fallback?: string): string {
  const message = isPlainRecord(error) ? error.message : error
  // Blank text and names such as `revision_conflict` are no words to show, and those errors take
  // the path by code. One word without a separator, such as `timeout`, does count as words.
  const hasWords = typeof message === 'string' && message.trim() !== '' && !codeName.test(message)
  if (!hasWords) return userErrorMessage(error, fallback)
  // Only an exact match is translated. Other words are returned untouched, with any spaces around
  // them, since `trim` serves the test alone.
  const key = sentenceKeys.get(message)
  return key ? tx(key) : message
}

/**
 * Follows `cause` down the chain, because a full disk is often wrapped: an error "save failed"
 * caused by "database or disk is full" counts. The search ends at the first cause that isn't an
 * `Error`, whose text is still tested if it is a string.
 */
const isStorageFull = (error: unknown): boolean =>
  fullStorage.test(textOf(error)) || (error instanceof Error && isStorageFull(error.cause))

/** In the words of SQLite, of the phones' file systems, and of browsers. */
const fullStorage = /disk is full|no space left|out of space|exceeded the quota/i

/**
 * Needs at least one underscore or dot between lower-case parts: `shadow.apply_in_flight` matches,
 * `timeout` and `PGRST303` don't. That keeps short real messages from being taken for codes.
 */
const codeName = /^[a-z0-9]+([_.][a-z0-9]+)+$/

/**
 * Looser than `codeName`: capitals, hyphens and single words pass, up to 100 characters. Spaces
 * and other punctuation fail, so a sentence never becomes part of a message key.
 */
const isCode = (text: string) => /^[\w.-]{1,100}$/.test(text)

/**
 * Finds device texts that need no entry in `messageKeys`: code `abc` is looked up as
 * `deviceErrors.abc.message`, and the key is returned only if that text exists.
 */
function deviceErrorKey(code: string | null): MessageKey | null {
  const key = `deviceErrors.${code}.message`
  return code !== null && isCode(code) && hasText(key) ? key : null
}

/**
 * A plain record gives no text here, even if it has a `message`. Only `originalErrorMessage` reads
 * that field.
 */
function textOf(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === 'string' ? error : ''
}
