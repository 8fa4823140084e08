import { type ComponentProps, createElement } from 'react'
import { Text } from 'react-native'
import type { InlineLinkProps } from './inline-link'

export type * from './inline-link'

/** Only with an address is it a link that the keyboard reaches. */
export function InlineLink({ onPress, ...props }: InlineLinkProps) {
  const open = (event: { preventDefault(): void }) => {
    event.preventDefault()
    onPress()
  }
  return createElement(Text, { ...props, href: '#', onPress: open } as ComponentProps<typeof Text>)
}
