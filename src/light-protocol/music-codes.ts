/*
 * Translates the settings of a music show between names and numeric codes. Each setting has one
 * table that serves both directions, so the two can't drift apart. The input source takes its
 * names from the recipe model; the other name types come from the tables' keys.
 */
import { codeName, nameCode } from './code-names'
import type { MusicInputSource } from './recipes/recipe-model'

const EFFECT_CODES = { rhythm: 0, energetic: 1, spectrum: 2, rolling: 3 } as const
const DIRECTION_CODES = { inward: 0, outward: 1, left: 2, right: 3 } as const
const COLOR_MODE_CODES = { automatic: 0, manual: 1 } as const
/**
 * The `Record` type demands a code for each source in the recipe model.
 */
const INPUT_SOURCE_CODES: Record<MusicInputSource, number> = { device: 0, phone: 1 }

/**
 * Renaming a key above changes this type, so callers with the old name stop compiling.
 */
export type MusicEffect = keyof typeof EFFECT_CODES
export type MusicDirection = keyof typeof DIRECTION_CODES
export type MusicColorMode = keyof typeof COLOR_MODE_CODES

/**
 * For instance, 3 stands for `rolling` and `rolling` for 3.
 */
export const musicEffectFromProtocol = (code: number) => codeName(EFFECT_CODES, code, 'music effect')
export const musicEffectToProtocol = (effect: MusicEffect) => nameCode(EFFECT_CODES, effect, 'music effect')

export const musicDirectionFromProtocol = (code: number) => codeName(DIRECTION_CODES, code, 'music direction')
export const musicDirectionToProtocol = (direction: MusicDirection) =>
  nameCode(DIRECTION_CODES, direction, 'music direction')

export const musicColorModeFromProtocol = (code: number) =>
  codeName(COLOR_MODE_CODES, code, 'music color mode')
export const musicColorModeToProtocol = (mode: MusicColorMode) =>
  nameCode(COLOR_MODE_CODES, mode, 'music color mode')

export const musicInputSourceFromProtocol = (code: number) =>
  codeName(INPUT_SOURCE_CODES, code, 'music input source')
export const musicInputSourceToProtocol = (source: MusicInputSource) =>
  nameCode(INPUT_SOURCE_CODES, source, 'music input source')
