/** Whatever breaks a rule of recipes and schedules is a range error that says which. */
export function check(holds: boolean, message: string): void {
  if (!holds) throw new RangeError(message)
}
