export type TidroSite = {
  number: number
  name: string
  photoPath: string | null
  /** The user switched the site off. */
  disabled: boolean
  /** Chosen for the next run by hand. */
  selected: boolean
  manualDurationSeconds: number
  isOpen: boolean
  remainingSeconds: number
  /** The full length of the current run. */
  totalSeconds: number
}
