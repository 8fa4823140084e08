import { withPlainQuotes } from '../i18n'

/** Whether a name was typed as it stands, as what is hard to undo asks for. */
export const isTypedName = (typed: string, name: string) => comparable(typed) === comparable(name)

const comparable = (text: string) => withPlainQuotes(text.trim())
