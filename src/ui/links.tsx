import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { StyleSheet, View } from 'react-native'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors } from './theme'

type TextLinkProps = {
  label: string
  onPress: () => void
  /** For a link that ends a sentence. */
  isStrong?: boolean
  /** For a link that leads to another screen. */
  hasCaret?: boolean
  disabled?: boolean
  /** What screen readers say, where the label alone doesn't tell where it leads. */
  'aria-label'?: string
}

/** Amber text that leads somewhere, grey while it doesn't. */
export const TextLink = ({ label, onPress, isStrong, hasCaret, disabled, ...props }: TextLinkProps) => (
  <Pressable
    role="button"
    aria-label={props['aria-label']}
    disabled={disabled}
    onPress={onPress}
    hitSlop={12}
    style={styles.link}
  >
    <Text isStrong={isStrong} color={disabled ? 'mutedStrong' : 'amberText'} style={styles.shrinking}>
      {label}
    </Text>
    {hasCaret && <CaretRightIcon size={14} color={disabled ? darkColors.muted : darkColors.amberText} />}
  </Pressable>
)

type LargeSectionHeaderProps = {
  label: string
  /** A few words about the state of what follows. */
  note?: string
  action?: string
  onAction?: () => void
}

/** Above the cards of a page's section. */
export const LargeSectionHeader = ({ label, note, action, onAction }: LargeSectionHeaderProps) => (
  <View style={styles.header}>
    <Text kind="section" role="heading" style={styles.shrinking}>
      {label}
    </Text>
    {note && (
      <Text kind="detail" role="status">
        {note}
      </Text>
    )}
    {action && onAction ? (
      <View style={styles.action}>
        <TextLink label={action} aria-label={`${label} · ${action}`} hasCaret onPress={onAction} />
      </View>
    ) : null}
  </View>
)

const styles = StyleSheet.create({
  link: { flexDirection: 'row', alignItems: 'center', gap: 3, maxWidth: '100%' },
  shrinking: { flexShrink: 1 },
  // Within a row it wraps rather than run out of the page.
  header: {
    flexShrink: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    minHeight: 28,
  },
  action: { marginLeft: 'auto' },
})
