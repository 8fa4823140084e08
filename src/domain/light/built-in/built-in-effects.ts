// The effects that the strip's firmware draws by itself, and the directions in which each of them can run.

import { deepFreeze } from '../deep-freeze'

export type LightStripBuiltInEffect = (typeof lightStripBuiltInEffects)[number]['name']
export type StripAbiEffect = (typeof stripAbiEffects)[number]['name']
export type LightStripDirection = (typeof lightStripDirections)[number]

/** Variants count from 0. */
export const lightStripBuiltInEffects = deepFreeze([
  { name: 'Fade', id: 1, highestVariant: 3 },
  { name: 'Jump', id: 2, highestVariant: 3 },
  { name: 'Blink', id: 3, highestVariant: 4 },
  { name: 'Breath', id: 4, highestVariant: 4 },
  { name: 'Flow', id: 5, highestVariant: 5 },
  { name: 'Marquee', id: 6, highestVariant: 7 },
  { name: 'Wipe', id: 7, highestVariant: 5 },
  { name: 'Wave', id: 8, highestVariant: 4 },
  { name: 'Twinkle', id: 9, highestVariant: 4 },
  { name: 'Flicker', id: 10, highestVariant: 3 },
  { name: 'Cloud', id: 11, highestVariant: 3 },
  { name: 'Particle', id: 12, highestVariant: 5 },
  { name: 'Fire', id: 13, highestVariant: 3 },
  { name: 'Music', id: 14, highestVariant: 3 },
] as const)

/** Doodle exists only as a unit of a recipe. */
export const stripAbiEffects = deepFreeze([
  ...lightStripBuiltInEffects,
  { name: 'Doodle', id: 15, highestVariant: 3 },
] as const)

/** A direction's position is its code in payloads. */
export const lightStripDirections = deepFreeze([
  'forward',
  'reverse',
  'ping-pong',
  'from-center',
  'to-center',
  'bidirectional',
] as const)

/** The first one is the natural one: "forward" wherever the effect can run that way. */
type AllowedDirections = readonly [LightStripDirection, ...LightStripDirection[]]

type DirectionRule = { [variant: number]: AllowedDirections; otherwise: AllowedDirections }

const forwardOnly: AllowedDirections = deepFreeze(['forward'])

const directionRules: ReadonlyMap<string, DirectionRule> = new Map(
  Object.entries(
    deepFreeze<Partial<Record<StripAbiEffect, DirectionRule>>>({
      Flow: {
        3: ['from-center'],
        4: ['to-center'],
        5: ['bidirectional'],
        otherwise: ['forward', 'reverse', 'ping-pong'],
      },
      Marquee: {
        6: ['forward', 'reverse', 'bidirectional'],
        7: ['from-center'],
        otherwise: ['forward', 'reverse', 'ping-pong'],
      },
      Wipe: { 4: ['from-center'], 5: ['to-center'], otherwise: ['forward', 'reverse'] },
      Wave: { 2: ['bidirectional'], 3: ['from-center', 'to-center'], otherwise: ['forward', 'reverse'] },
      Particle: { 0: ['forward', 'reverse'], otherwise: forwardOnly },
      Music: { otherwise: lightStripDirections },
      Doodle: { 0: ['forward', 'reverse', 'ping-pong'], otherwise: forwardOnly },
    }),
  ),
)

export function stripAbiDirections(effect: string, variant: number): AllowedDirections {
  const rule = directionRules.get(effect)
  return rule ? (rule[variant] ?? rule.otherwise) : forwardOnly
}
