import { Svg } from 'react-native-svg'

// Icons stand beside their words or in a control that has a name. Of each one some screen readers would say "image".
Object.assign(Svg, { defaultProps: { 'aria-hidden': true } })
