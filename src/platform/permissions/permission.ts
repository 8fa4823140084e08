/** What the user answered. "never_ask_again" is a refusal for good: only the system settings can change it. */
export type PermissionAnswer = 'granted' | 'denied' | 'never_ask_again'

/** What older Android versions say before they ask. */
export type PermissionReason = { title: string; message: string; accept: string; refuse: string }

/** What Expo's modules answer. */
export const answerOf = ({
  granted,
  canAskAgain,
}: {
  granted: boolean
  canAskAgain: boolean
}): PermissionAnswer => {
  if (granted) return 'granted'
  return canAskAgain ? 'denied' : 'never_ask_again'
}
