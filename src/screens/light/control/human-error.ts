import { failureMessage } from '../../../cloud'
import { failureText } from '../../../device-control'
import { type MessageKey, tx } from '../../../i18n'

/** What went wrong with a light, in the user's words. */
export const humanError = errorWords([
  ['ble_binding_missing', 'light.errBinding'],
  ['bluetooth', 'light.errBluetooth'],
  ['ble_connection_timeout', 'light.errConnectTimeout'],
  ['timeout', 'light.errTimeout'],
  ['topology_revision', 'light.errTopology'],
  ['orvoble_music_not_active', 'light.errMusicNotActive'],
  ['orvoble_music_still_active', 'light.errMusicStillActive'],
  ['forbidden', 'light.errGuest'],
  ['ble_command_superseded', 'light.errSuperseded'],
])

/** The first part that the error's message contains decides; without any, the error has the words that it has everywhere. */
export function errorWords(texts: readonly (readonly [part: string, key: MessageKey])[]) {
  return (error: unknown): string => {
    const message = failureText(error)
    const key = texts.find(([part]) => message.includes(part))?.[1]
    return key ? tx(key) : failureMessage(error)
  }
}
