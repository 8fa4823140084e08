import type { StripEffectDesign } from './light/effect-design'

/** An effect saved in a yard's library, with the revisions of what it was made for. */
export type StripEffectRecord = {
  id: string
  yardId: string
  name: string
  revision: number
  schemaVersion: number
  abiRevision: string
  compilerRevision: string
  catalogRevision: string
  /** As the cloud keeps it; `stripCloudEffectIssue` tells whether it can be used. */
  content: StripEffectDesign
  contentHash: string
  profileRevision: string | null
  activeSegmentCount?: number | null
  createdBy: string
  updatedBy: string
  createdAt: string
  updatedAt: string
}
