import type { CardReading } from './card-reading'

export type * from './card-reading'

/** Browsers open it by its name. */
export const cardReading: CardReading = { card: { accessible: false }, texts: {}, name: { role: 'button' } }
