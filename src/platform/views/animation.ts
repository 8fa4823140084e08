/** Whether animations can run beside the script, so that a busy script doesn't make them stutter. */
export const animatesNatively: boolean = true
