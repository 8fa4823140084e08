import { lightStripDirections, stripAbiDirections, stripAbiEffects } from '../../domain'
import {
  BUILTIN_EFFECT_PROTOCOL,
  type BuiltInEffect,
  directionToProtocol,
  type RecipeDirection,
} from './recipe-model'

/** The cloud's recipes name effects and directions otherwise, but the firmware that plays them is the same. */
export function supportsBuiltInDirection(
  effect: BuiltInEffect,
  variant: number,
  direction: RecipeDirection,
): boolean {
  const { value } = BUILTIN_EFFECT_PROTOCOL[effect]
  const name = stripAbiEffects.find(({ id }) => id === value)?.name ?? ''
  const wanted = lightStripDirections[directionToProtocol(direction)]
  return stripAbiDirections(name, variant).some((allowed) => allowed === wanted)
}
