/**
 * Whether what somebody typed is any part of the text; nothing typed finds everything. "jardin" finds "Jardín", and "ＲＧＢ", as a
 * Chinese keyboard may write it, finds "RGB".
 */
export const isFoundBy = (search: string, text: string): boolean => plain(text).includes(plain(search.trim()))

// Taken apart, a letter leaves its accent as a character of its own.
const plain = (text: string) =>
  withPlainQuotes(text).normalize('NFKD').replace(/\p{M}/gu, '').toLocaleLowerCase()

/** Phones write quotes in ways of their own: what is “Mum's” on one keyboard is “Mum’s” on another. */
export const withPlainQuotes = (text: string) => text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"')
