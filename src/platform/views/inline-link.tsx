import type { ReactNode } from 'react'
import { type StyleProp, Text, type TextStyle } from 'react-native'

export type InlineLinkProps = { onPress: () => void; style?: StyleProp<TextStyle>; children: ReactNode }

/** A link that runs on with the sentence around it. */
export const InlineLink = (props: InlineLinkProps) => <Text role="link" {...props} />
