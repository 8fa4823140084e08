// The showroom: every component of the kit in every state. `?language=zh` chooses the language, `?text=2` doubles the text.

import { PixelRatio } from 'react-native'
import { enlargeText } from './enlarge-text'

const query = new URLSearchParams(location.search)
const textSize = Number(query.get('text') ?? 1)
enlargeText(textSize)
// Browsers don't tell an app how large its texts are.
PixelRatio.getFontScale = () => textSize

// The text's size must be set before the first style exists.
require('./showroom').openShowroom(query.get('language') ?? 'en')
