// In a browser gestures need nothing around them, so their code can wait until something can be dragged.
export { View as GestureRoot } from 'react-native'
