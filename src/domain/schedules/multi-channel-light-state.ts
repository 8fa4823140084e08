/** How a lamp of a multi-channel controller looks when a schedule switches it on. Temperatures are in kelvin. */
export type MultiChannelScheduledLightState =
  /** As it was last. */
  | { mode: 'restore' }
  | { mode: 'tw'; brightness: number; temperature: number }
  | { mode: 'rgbtw-cct'; brightness: number; temperature: number }
  /** Colours are written as "#RRGGBB". */
  | {
      mode: 'rgbtw-rgb'
      brightness: number
      effect: 'static' | 'cycle' | 'pulse'
      colors: string[]
      speed: number
    }
