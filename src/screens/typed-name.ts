/**
 * Whether a name was typed as it stands, as what is hard to undo asks for. Phones write quotes in ways of their own: what
 * is “Mum's” on one keyboard is “Mum’s” on another.
 */
export const isTypedName = (typed: string, name: string) => comparable(typed) === comparable(name)

const comparable = (text: string) => text.trim().replace(/[‘’]/g, "'").replace(/[“”]/g, '"')
