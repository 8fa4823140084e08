import { type TextProps, View, type ViewProps } from 'react-native'

export type PageProps = ViewProps & {
  /** No other page lies above it. */
  isInFront: boolean
}

/** What others may cover. Phones see by themselves to where the focus is when a page comes and goes. */
export const Page = ({ isInFront, ...props }: PageProps) => <View {...props} />

/** What makes a text the title of its page, for browsers. */
export const usePageTitle = (_title: string): TextProps => ({})
