// biome-ignore lint/style/noRestrictedImports: every other text is made of this one
import { PixelRatio, Text as PlainText, type TextProps as PlainTextProps, StyleSheet } from 'react-native'
import { darkColors } from './theme'

export type TextProps = PlainTextProps & {
  /** What the text is for. */
  kind?: keyof typeof kinds
  color?: keyof typeof darkColors
  /** Headings and names are strong by themselves. */
  isStrong?: boolean
}

/** A text of the app. What `style` says holds over its kind. */
export const Text = ({ kind = 'body', color, isStrong, style, ...props }: TextProps) => (
  <PlainText
    // Only browsers know levels. Their page's title says its own.
    {...(props.role === 'heading' && { 'aria-level': 2 })}
    {...props}
    numberOfLines={kind === 'name' ? enlargedLines(props.numberOfLines) : props.numberOfLines}
    style={[
      kinds[kind],
      color && colors[color],
      isStrong !== undefined && (isStrong ? styles.strong : styles.regular),
      style,
    ]}
  />
)

/** Large text needs more lines for the same words, and cards are told apart by their names. */
export const enlargedLines = (lines?: number) => lines && lines * Math.round(PixelRatio.getFontScale())

const heading = { fontWeight: '600', color: darkColors.text } as const
const plain = { color: darkColors.mutedStrong }

const kinds = StyleSheet.create({
  /** The one name or time that matters on a screen. */
  headline: { ...heading, fontSize: 28, lineHeight: 36 },
  /** Of a page. */
  title: { ...heading, fontSize: 22, lineHeight: 30 },
  /** Of a page's section, or of a sheet. */
  section: { ...heading, fontSize: 18, lineHeight: 25 },
  /** Of a card, or of a part within a section. */
  name: { ...heading, fontSize: 15, lineHeight: 22 },
  body: { ...plain, fontSize: 13, lineHeight: 20 },
  /** Of a field, a small button or a state. */
  label: { ...plain, fontSize: 12, lineHeight: 18 },
  detail: { ...plain, fontSize: 11, lineHeight: 17 },
  badge: { ...plain, fontSize: 10, lineHeight: 14 },
})

const colors = StyleSheet.create(
  Object.fromEntries(Object.entries(darkColors).map(([role, color]) => [role, { color }])),
)

const styles = StyleSheet.create({
  strong: { fontWeight: '600' },
  regular: { fontWeight: '400' },
})
