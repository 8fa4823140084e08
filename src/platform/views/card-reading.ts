// How screen readers meet a card or a row that is pressed as a whole and has buttons of its own.

import { Platform, type ViewProps } from 'react-native'

type Reading = Pick<ViewProps, 'accessible' | 'role'>

export type CardReading = {
  card: Reading
  /** For the view that holds the card's texts, but none of its buttons. */
  texts: Reading
  name: Reading
}

// Android stops at whatever can be pressed, and there reads all texts that aren't part of another button: the card is the
// button, and its name must not be one. iPhones reach nothing inside a button, so there the texts are it.
export const cardReading: CardReading =
  Platform.OS === 'android'
    ? { card: { role: 'button' }, texts: {}, name: {} }
    : { card: { accessible: false }, texts: { accessible: true, role: 'button' }, name: { role: 'button' } }
