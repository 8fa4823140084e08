// How commands fail, told apart by the start of the message.

export const commandTimeout = (messageId: number) => new Error(`command_timeout:${messageId}`)

export const deviceResult = (resultCode: number) => new Error(`device_result:${resultCode}`)

/** Before the valve was told to open, somebody closed it, too long had passed, or the controller fell silent. */
export const isNotOpened = (failure: unknown) => failure instanceof ValveNotOpenedError

/** Its message says why. */
export class ValveNotOpenedError extends Error {}

/** After a lost answer the controller told that it has something else. */
export const notTaken = () => new Error('device_result:not_taken')

/** The controller was silent; a write may have taken effect all the same. */
export const isCommandTimeout = (failure: unknown) => startsWith(failure, 'command_timeout:')

/** The controller answered that it won't, or hasn't. */
export const isDeviceResult = (failure: unknown) => startsWith(failure, 'device_result:')

/** Unless the controller has refused or was never told, it may have done what a failed command asked for. */
export const mayHaveBeenDone = (failure: unknown) => !isDeviceResult(failure) && !isNotOpened(failure)

/**
 * What a failed read tells about the firmware: it refuses such reads (false), or it stayed silent, which may mean
 * anything (null). Other failures tell nothing and go on to the caller.
 */
export function supportAfterFailure(failure: unknown): false | null {
  if (isCommandTimeout(failure)) return null
  if (isDeviceResult(failure) || startsWith(failure, 'device_password_read_failed')) return false
  throw failure
}

const startsWith = (failure: unknown, start: string) =>
  failure instanceof Error && failure.message.startsWith(start)
