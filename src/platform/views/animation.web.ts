/**
 * Tells callers that in a browser a busy script can hold animations up.
 */
export const animatesNatively: boolean = false
