import 'react-native-gesture-handler'
import { AppRegistry } from 'react-native'
import { App } from './app'
import { appIdentity } from './identity'

AppRegistry.registerComponent(appIdentity.name, () => App)
