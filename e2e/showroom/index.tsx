// The showroom: every component of the kit in every state. `?language=zh` chooses the language, `?text=2` doubles the text.

import { enlargeText } from './enlarge-text'

const query = new URLSearchParams(location.search)
enlargeText(Number(query.get('text') ?? 1))

// The text's size must be set before the first style exists.
require('./showroom').openShowroom(query.get('language') ?? 'en')
