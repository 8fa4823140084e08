/** A failure that callers know by its code, such as "command_ambiguous". */
export class GardenError extends Error {
  override readonly name = 'GardenError'
  readonly code: string

  constructor(code: string) {
    super(code)
    this.code = code
  }
}
