/*
 * Draws one radio button from its props and keeps no state: the parent says which choice is chosen
 * and changes that on a press. Whether a hint is given decides the layout, from the width and the
 * kind of text to the size of the check mark.
 */
import { CheckCircleIcon } from 'phosphor-react-native/src/icons/CheckCircle'
import { StyleSheet, View } from 'react-native'
import { darkColors, type Icon, Pressable, radii, Text } from '../../../ui'

type MusicChoiceProps = {
  icon: Icon
  title: string
  hint?: string
  isChosen: boolean
  disabled: boolean
  onPress: () => void
}

/** One of a few ways to play, with a picture of it. Without a hint it is narrow. */
export function MusicChoice({
  icon: ChoiceIcon,
  title,
  hint,
  isChosen,
  disabled,
  onPress,
}: MusicChoiceProps) {
  // The hint is joined to the title in the label, so a screen reader tells both. A chosen button
  // isn't dimmed when disabled, so the current choice stays readable while nothing can be pressed.
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      aria-label={hint ? `${title}, ${hint}` : title}
      disabled={disabled}
      onPress={onPress}
      style={[
        styles.choice,
        hint ? styles.wide : styles.narrow,
        isChosen && styles.chosen,
        disabled && !isChosen && styles.disabled,
      ]}
    >
      <ChoiceIcon size={26} color={isChosen ? darkColors.amberText : darkColors.mutedStrong} />
      <View>
        <Text
          kind={hint ? 'name' : 'label'}
          isStrong={isChosen || hint !== undefined}
          color={isChosen ? 'amberText' : undefined}
          maxFontSizeMultiplier={1.3}
          style={!hint && styles.centered}
        >
          {title}
        </Text>
        {hint && <Text kind="detail">{hint}</Text>}
      </View>
      {isChosen && (
        <CheckCircleIcon
          size={hint ? 18 : 14}
          weight="fill"
          color={darkColors.amberText}
          style={styles.badge}
        />
      )}
    </Pressable>
  )
}

/**
 * Wide buttons start from 47% and grow; narrow ones start from 0 and so share the free space
 * evenly. The badge is placed absolutely and takes no room, so the texts don't move when a choice
 * is made.
 */
const styles = StyleSheet.create({
  choice: {
    flexGrow: 1,
    gap: 10,
    borderRadius: radii.lg,
    backgroundColor: darkColors.cardPrimary,
  },
  // Just under half, so that two find room beside their gap.
  wide: { flexBasis: '47%', paddingVertical: 14, paddingHorizontal: 12 },
  narrow: {
    flexBasis: 0,
    alignItems: 'center',
    gap: 6,
    minHeight: 78,
    paddingVertical: 14,
    paddingHorizontal: 4,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
  disabled: { opacity: 0.42 },
  centered: { textAlign: 'center' },
  badge: { position: 'absolute', top: 8, right: 8 },
})
