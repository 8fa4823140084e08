// Expo gives phones what browsers have, such as URL and AbortSignal.timeout, and browsers their live refresh.
import 'expo'
import '../platform/views/gesture-root'
import { AppRegistry } from 'react-native'
import { App } from './app'
import { appIdentity } from './identity'

AppRegistry.registerComponent(appIdentity.name, () => App)
