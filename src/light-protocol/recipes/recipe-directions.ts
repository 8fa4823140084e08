import type { BuiltInEffect, RecipeDirection } from './recipe-model'

type AllowedDirections = { others: readonly RecipeDirection[]; [variant: number]: readonly RecipeDirection[] }

const forwardOnly: AllowedDirections = { others: ['forward'] }

const allowedDirections: Record<BuiltInEffect, AllowedDirections> = {
  fade: forwardOnly,
  jump: forwardOnly,
  blink: forwardOnly,
  breath: forwardOnly,
  flow: {
    3: ['fromCenter'],
    4: ['toCenter'],
    5: ['bidirectional'],
    others: ['forward', 'reverse', 'pingPong'],
  },
  marquee: {
    6: ['forward', 'reverse', 'bidirectional'],
    7: ['fromCenter'],
    others: ['forward', 'reverse', 'pingPong'],
  },
  wipe: { 4: ['fromCenter'], 5: ['toCenter'], others: ['forward', 'reverse'] },
  wave: { 2: ['bidirectional'], 3: ['fromCenter', 'toCenter'], others: ['forward', 'reverse'] },
  twinkle: forwardOnly,
  flicker: forwardOnly,
  cloud: forwardOnly,
  particle: { 0: ['forward', 'reverse'], others: ['forward'] },
  fire: forwardOnly,
  music: { others: ['forward', 'reverse', 'pingPong', 'fromCenter', 'toCenter', 'bidirectional'] },
  doodle: { 0: ['forward', 'reverse', 'pingPong'], others: ['forward'] },
}

export function supportsBuiltInDirection(
  effect: BuiltInEffect,
  variant: number,
  direction: RecipeDirection,
): boolean {
  const allowed = allowedDirections[effect]
  return (allowed[variant] ?? allowed.others).includes(direction)
}
