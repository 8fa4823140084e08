/*
 * Builds the message keys for effects and their variants: flow with variant 2 gives
 * `light.diy.effectVariants.flow.2`.
 */
import type { MessageKey } from '../../../i18n'
import type { RecipeUnit } from '../../../light-protocol'
import type { DiyEffect } from './recipe-edits'

type Named = Pick<RecipeUnit, 'effect' | 'variant'>

export const effectKey = ({ effect }: Pick<Named, 'effect'>) =>
  `light.diy.effectNames.${effect as DiyEffect}` as const

/**
 * The cast skips the compiler's check that the message exists, so a new variant needs its text
 * added by hand.
 */
export const variantKey = ({ effect, variant }: Named) =>
  `light.diy.effectVariants.${effect}.${variant}` as MessageKey
