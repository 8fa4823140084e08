import type { StripEffectRecord } from '../strip-effect-record'
import { validateStripEffectDesign } from './effect-design'
import { lightStripAbiRevision, lightStripReferenceRevision, stripEffectCompilerRevision } from './revisions'

/** Why a saved effect can be neither edited nor played here; null when it can. */
export function stripCloudEffectIssue(effect: StripEffectRecord): string | null {
  const isSupported =
    effect.schemaVersion === 1 &&
    effect.abiRevision === lightStripAbiRevision &&
    effect.compilerRevision === stripEffectCompilerRevision &&
    effect.catalogRevision === lightStripReferenceRevision
  return isSupported ? validateStripEffectDesign(effect.content) : 'effect_revision_unsupported'
}
