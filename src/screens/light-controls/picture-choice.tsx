import type { ReactNode } from 'react'
import { ActivityIndicator, type ImageSourcePropType, StyleSheet, View } from 'react-native'
import { gradient } from '../../platform/views/gradient'
import { darkColors, Picture, Pressable, radii, Text } from '../../ui'
import { useIsLate } from './late-spinner'

type PictureChoiceProps = {
  picture: ImageSourcePropType
  name: string
  /** A few characters at the end of the name's line, or words below it. */
  note: string
  isNoteBelow?: boolean
  isChosen: boolean
  /** It is on its way to the light. */
  isBusy?: boolean
  disabled?: boolean
  /** Also while it isn't chosen. */
  hasBorder?: boolean
  onPress: () => void
  /** Below the name. */
  children?: ReactNode
}

/** A look for the lights, shown by what it makes of a garden. */
export const PictureChoice = (props: PictureChoiceProps) => {
  const {
    picture,
    name,
    note,
    isNoteBelow,
    isChosen,
    isBusy,
    disabled,
    hasBorder = false,
    onPress,
    children,
  } = props
  return (
    <Pressable
      role="button"
      aria-selected={isChosen}
      aria-busy={isBusy}
      disabled={disabled}
      onPress={onPress}
      style={[styles.card, disabled && !isChosen && styles.disabled]}
    >
      <Picture source={picture} style={StyleSheet.absoluteFill} />
      <View style={styles.texts}>
        <Text
          isStrong
          color="text"
          maxFontSizeMultiplier={1.5}
          style={[styles.name, isNoteBelow && styles.wholeLine]}
        >
          {name}
        </Text>
        <Text kind="detail" color="textWarm" style={styles.figures}>
          {note}
        </Text>
        {children}
      </View>
      {isBusy && <BusyMark />}
      {(isChosen || hasBorder) && <View style={[styles.frame, isChosen && styles.chosenFrame]} />}
    </Pressable>
  )
}

function BusyMark() {
  return useIsLate() ? (
    <View style={styles.busy}>
      <ActivityIndicator size="small" color={darkColors.amberText} />
    </View>
  ) : null
}

/** Two in a row. */
export const PictureChoices = ({ children }: { children: ReactNode }) => (
  <View style={styles.grid}>{children}</View>
)

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // Just under half, so that two find room beside their gap.
  card: {
    flexGrow: 1,
    flexBasis: '47%',
    minHeight: 92,
    justifyContent: 'flex-end',
    overflow: 'hidden',
    borderRadius: radii.lg,
  },
  frame: {
    ...StyleSheet.absoluteFill,
    borderWidth: 1,
    borderRadius: radii.lg,
    borderColor: darkColors.cardLine,
  },
  chosenFrame: { borderWidth: 2, borderColor: darkColors.amberBright },
  busy: {
    position: 'absolute',
    top: 8,
    right: 8,
    padding: 5,
    borderRadius: radii.lg,
    backgroundColor: '#080D12CC',
  },
  disabled: { opacity: 0.42 },
  // Their shade is as high as they are, on pictures as bright as snow.
  texts: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    columnGap: 8,
    rowGap: 2,
    paddingTop: 28,
    paddingHorizontal: 10,
    paddingBottom: 8,
    ...gradient('linear-gradient(to bottom, #080D1200, #080D1299 28px, #080D12D9)'),
  },
  name: { flexGrow: 1, minWidth: 0 },
  wholeLine: { width: '100%' },
  figures: { fontVariant: ['tabular-nums'] },
})
