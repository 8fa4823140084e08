// How commands fail, told apart by the start of the message.

export const commandTimeout = (messageId: number) => new Error(`command_timeout:${messageId}`)

export const deviceResult = (resultCode: number) => new Error(`device_result:${resultCode}`)

/** The controller was silent; a write may have taken effect all the same. */
export const isCommandTimeout = (failure: unknown) => startsWith(failure, 'command_timeout:')

/** The controller answered that it won't. */
export const isDeviceResult = (failure: unknown) => startsWith(failure, 'device_result:')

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
