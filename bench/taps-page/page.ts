// Measures taps in a browser, whose database works on another thread as a phone's does.

import 'expo'
import { measureTaps } from '../taps'

Object.assign(globalThis, { measureTaps })
