import './src/app/register'
import { AppRegistry } from 'react-native'
import { appIdentity } from './src/app/identity'

// A phone's native side starts the registered component; in a browser nobody else does.
AppRegistry.runApplication(appIdentity.name, { rootTag: document.getElementById('root') })
