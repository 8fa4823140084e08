/** Whatever breaks a rule of the recipes is a range error that says which. */
export function check(holds: boolean, message: string): void {
  if (!holds) throw new RangeError(message)
}
