import './src/simulator/browser-radio'
import './src/app/register'
import { AppRegistry } from 'react-native'
import { appIdentity } from './src/app/identity'
import { OnlyPage } from './src/app/only-page'
import { i18n } from './src/i18n'
import './src/platform/views/sideways.web'
import './src/platform/views/silent-drawings.web'

i18n.on('languageChanged', (language) => {
  document.documentElement.lang = language
})

// In place of the app alone, which may run in one page at a time.
AppRegistry.registerComponent(appIdentity.name, () => OnlyPage)

// A phone's native side starts the registered component; in a browser nobody else does.
AppRegistry.runApplication(appIdentity.name, { rootTag: document.getElementById('root') })
