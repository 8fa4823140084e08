import { StyleSheet } from 'react-native'
import { darkColors } from './theme'

/** Lines of a card's list, whatever they hold. */
export const rowStyles = StyleSheet.create({
  // With large text a wide end goes below. What stands beside it may only grow: where a single part of a line may shrink
  // as well, phones never wrap the line.
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    justifyContent: 'flex-end',
    gap: 11,
    minHeight: 59,
    paddingVertical: 9,
    paddingHorizontal: 14,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: darkColors.lineStrong,
    // The last line falls into the card's own border.
    marginBottom: -StyleSheet.hairlineWidth,
    // Far enough inside that a card's round corners cut nothing off the keyboard's focus ring.
    outlineOffset: -7,
  },
  tile: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: 'rgba(222,179,101,0.07)',
  },
  disabled: { opacity: 0.42 },
})
