// The settings of a music show by name, and their codes.

import type { MusicInputSource } from '../recipes/recipe-model'
import { codeName, nameCode } from './code-names'

/**
 * Code 0 is a real setting in these tables, so a code must never be tested for truthiness. `as
 * const` keeps the keys and numbers literal, which the types below rely on.
 */
const effectCodes = { rhythm: 0, energetic: 1, spectrum: 2, rolling: 3 } as const
const directionCodes = { inward: 0, outward: 1, left: 2, right: 3 } as const
const colorModeCodes = { automatic: 0, manual: 1 } as const
/**
 * Typed over `MusicInputSource`, so a source added to the recipe model won't compile until it has
 * a code here.
 */
const inputSourceCodes: Record<MusicInputSource, number> = { device: 0, phone: 1 }

/**
 * Taken from the table's keys, so a new effect is added in one place only.
 */
export type MusicEffect = keyof typeof effectCodes
export type MusicDirection = keyof typeof directionCodes
export type MusicColorMode = keyof typeof colorModeCodes

/**
 * Both directions use one table: 2 stands for `spectrum` and `spectrum` for 2.
 */
export const musicEffectFromProtocol = (code: number) => codeName(effectCodes, code, 'music effect')
export const musicEffectToProtocol = (effect: MusicEffect) => nameCode(effectCodes, effect, 'music effect')

export const musicDirectionFromProtocol = (code: number) => codeName(directionCodes, code, 'music direction')
export const musicDirectionToProtocol = (direction: MusicDirection) =>
  nameCode(directionCodes, direction, 'music direction')

export const musicColorModeFromProtocol = (code: number) => codeName(colorModeCodes, code, 'music color mode')
export const musicColorModeToProtocol = (mode: MusicColorMode) =>
  nameCode(colorModeCodes, mode, 'music color mode')

export const musicInputSourceFromProtocol = (code: number) =>
  codeName(inputSourceCodes, code, 'music input source')
export const musicInputSourceToProtocol = (source: MusicInputSource) =>
  nameCode(inputSourceCodes, source, 'music input source')
