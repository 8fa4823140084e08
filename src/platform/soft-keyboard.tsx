import {
  Dimensions,
  Keyboard,
  KeyboardAvoidingView,
  type KeyboardMetrics,
  Platform,
  type ViewProps,
} from 'react-native'

/** The keyboard on the screen. `coveredHeight` is how much of the window's lower end it hides, 0 without one. */
export type SoftKeyboard = {
  coveredHeight(): number
  subscribe(listener: () => void): () => void
}

export const softKeyboard: SoftKeyboard = {
  coveredHeight: () => heightOf(Keyboard.metrics()),
  subscribe(listener) {
    const subscriptions = [
      Keyboard.addListener('keyboardDidShow', listener),
      Keyboard.addListener('keyboardDidHide', listener),
    ]
    return () => {
      for (const subscription of subscriptions) subscription.remove()
    }
  },
}

function heightOf(keyboard: KeyboardMetrics | undefined) {
  if (!keyboard) return 0
  // Android counts the height from its navigation bar up, and the window reaches below that bar.
  return Platform.OS === 'android' ? Dimensions.get('screen').height - keyboard.screenY : keyboard.height
}

/** Keeps its content above the keyboard. */
export const AboveKeyboard = (props: ViewProps) => <KeyboardAvoidingView behavior="padding" {...props} />
