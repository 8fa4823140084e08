// The least that an Expo app with our navigator can be: what the first screen of the app is measured against.

import 'expo'
import { NavigationContainer } from '@react-navigation/native'
import { createNativeStackNavigator } from '@react-navigation/native-stack'
import { AppRegistry, Text } from 'react-native'

const Stack = createNativeStackNavigator()

const BlankScreen = () => <Text>Sign in</Text>

function BlankApp() {
  return (
    <NavigationContainer documentTitle={{ enabled: false }}>
      <Stack.Navigator screenOptions={{ headerShown: false }}>
        <Stack.Screen name="Blank" component={BlankScreen} />
      </Stack.Navigator>
    </NavigationContainer>
  )
}

AppRegistry.registerComponent('Blank', () => BlankApp)
AppRegistry.runApplication('Blank', { rootTag: document.getElementById('root') })
