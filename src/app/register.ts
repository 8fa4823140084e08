// Expo gives phones what browsers have, such as URL, and browsers their live refresh.
import 'expo'
import '../platform/views/gesture-root'
import { AppRegistry } from 'react-native'
import { startClock } from '../platform/clock'
import { App } from './app'
import { appIdentity } from './identity'

startClock()
AppRegistry.registerComponent(appIdentity.name, () => App)
