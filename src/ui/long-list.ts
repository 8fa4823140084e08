/** For a `FlatList` that may hold hundreds of cards: draws few ahead, and so few at once that scrolling stays smooth. */
export const longList = { initialNumToRender: 6, maxToRenderPerBatch: 3, windowSize: 5 }
