/**
 * Gives an Error's own message, and the string form of anything else.
 */
export const failureText = (failure: unknown) =>
  failure instanceof Error ? failure.message : String(failure)
