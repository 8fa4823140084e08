import 'react-native-svg'

declare module 'react-native-svg/lib/typescript/elements/Svg' {
  // The icons name themselves for browsers, which the drawing's own types don't know.
  interface SvgProps {
    className?: string
  }
}
