export type TidroWheelColumn = {
  /** Tells the columns apart. */
  key: string
  /** Above the wheel. */
  label?: string
  /** What screen readers say in its place, where several wheels have the same. */
  spokenLabel?: string
  values: readonly string[]
  /** When the sheet opens. */
  selectedIndex: number
}

/** Whole numbers from `start` on, in two digits or more. */
export const wheelNumbers = (count: number, start = 0): string[] =>
  Array.from({ length: count }, (_, index) => String(start + index).padStart(2, '0'))
