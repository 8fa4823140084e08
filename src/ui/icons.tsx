// Take other glyphs one by one, as here: 'phosphor-react-native' itself would bring all 1500 into the app.

import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import type { ComponentType } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import { Circle, Path, Svg } from 'react-native-svg'
import { darkColors } from './theme'

export type IconProps = {
  size?: number
  color?: string
  weight?: 'regular' | 'bold' | 'fill'
  style?: StyleProp<ViewStyle>
  testID?: string
}

/** A glyph that draws itself at a size, in a colour and a weight. */
export type Icon = ComponentType<IconProps>

export const GroupIcon = (props: IconProps) => (
  <SquaresFourIcon {...props} color={darkColors.amberText} weight="regular" />
)

export const LightingDeviceIcon = ({ type, ...props }: IconProps & { type: string }) =>
  type === 'light-strip' ? <StripDeviceIcon {...props} /> : <LightbulbIcon {...props} />

/** A strip folded into an S, with its light points. */
export function StripDeviceIcon({ size = 24, color = darkColors.amberText, style, testID }: IconProps) {
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" fill="none" style={style} testID={testID}>
      <Path d={stripOutline} stroke={color} strokeWidth={1.5} strokeLinecap="round" strokeLinejoin="round" />
      {lightPoints.map(([x, y]) => (
        <Circle key={`${x} ${y}`} cx={x} cy={y} r={0.6} fill={color} />
      ))}
    </Svg>
  )
}

const stripOutline = [
  'M4 4H14A5 5 0 0 1 14 14H9A2 2 0 0 0 9 18H19V21',
  'H9A5 5 0 0 1 9 11H14A2 2 0 0 0 14 7H4Z',
].join('')

const lightPoints = [
  [7, 5.5],
  [11, 5.5],
  [17.5, 9],
  [10.5, 12.5],
  [6.5, 16],
  [12, 19.5],
  [16, 19.5],
] as const
