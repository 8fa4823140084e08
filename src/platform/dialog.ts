import { Alert } from 'react-native'

export type DialogButton = {
  text: string
  style?: 'default' | 'cancel' | 'destructive'
  onPress?: () => void
}

/** `onDismiss` runs when the user leaves without a button, which needs `isDismissable`. */
export type Dialog = {
  title: string
  message?: string
  buttons: readonly DialogButton[]
  isDismissable?: boolean
  onDismiss?: () => void
}

export type ShowDialog = (dialog: Dialog) => void

export const showDialog: ShowDialog = ({ title, message, buttons, isDismissable = false, onDismiss }) =>
  Alert.alert(title, message, [...buttons], { cancelable: isDismissable, onDismiss })
