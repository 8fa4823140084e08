import type { StripEffectDesign, StripEffectRecord } from '../../../domain'
import type { MessageKey } from '../../../i18n'

export const effectKindKey = ({ kind }: StripEffectDesign) =>
  `stripCloud.effectKind.${kind}` as const satisfies MessageKey

/** What to do first where there's no light in a design. */
export const emptyDesignKey = (design: StripEffectDesign | null): MessageKey =>
  design?.kind === 'doodle' ? 'light.doodle.paintFirst' : 'light.pickSegmentColor'

/** Music needs somebody to play it: no schedule can start it. */
export const playsMusic = ({ content }: Pick<StripEffectRecord, 'content'>): boolean =>
  content.kind === 'recipe' &&
  content.recipe.units.some((unit) => unit.kind === 'builtIn' && unit.parameters.effect === 'Music')
