// What saved effects are edited and played for: one light strip, or a group of them. The library and the editor know
// their target only through these two records.

import type { ReactNode } from 'react'
import type { LightControlState } from '../../../cloud'
import type { PendingStripCommandStatus } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import type { CloudYard, LocalDevice, StripEffectDesign, StripEffectRecord } from '../../../domain'
import type { LocalLightCapabilities } from '../../../light-protocol'

/** Where effects are kept, and what the cloud knows of the light. */
export type StripEffectContext = {
  devices: Pick<DeviceHub, 'stripCloud'>
  workspace: { accountId: string | null; activeYard: Pick<CloudYard, 'id' | 'role'> | null }
  /** Left out for a group, and for a light that the phone doesn't know. */
  device?: LocalDevice
  /** Null while it isn't known, and always for a group. */
  state: LightControlState | null
  /** Once it has fired, no answer counts any more. */
  signal: AbortSignal
  /** The light's state couldn't be read. */
  error: boolean
  loading: boolean
  canEdit: boolean
  /** What became of the light's last command through the cloud. A group has none. */
  commandStatus?: PendingStripCommandStatus
  /** The last command may still be carried out, so another one has to wait. */
  commandBlocked: boolean
  /** Asks again. Gives nothing for a group, or once the context has ended. */
  queryCommand: () => Promise<PendingStripCommandStatus | undefined>
  /** Ends this context and reads everything again in a new one. */
  reload: () => void
}

export type StripEffectKind = StripEffectDesign['kind']

/** Whether and how an effect is played. The record is the saved effect that a design belongs to. */
export type StripEffectApplication = {
  local: { ready: boolean; capabilities: LocalLightCapabilities | null }
  canApply: (design: StripEffectDesign, record?: StripEffectRecord | null) => boolean
  /** Resolves once the light or the cloud has confirmed. With `useSaved` the cloud is told which saved effect it is. */
  apply: (
    design: StripEffectDesign,
    record?: StripEffectRecord | null,
    useSaved?: boolean,
  ) => Promise<unknown>
  /** Only a saved effect without later changes can be played. */
  requireSaved?: boolean
  /** `apply` tells the user itself how it went. */
  handlesFeedback?: boolean
  /** The last results, light by light. */
  feedback?: ReactNode
  /** Of new paintings and doodles. */
  segmentCount?: number | null
  canCreate?: (kind: StripEffectKind) => boolean
  /** Why the effect doesn't suit the target, in the user's words. */
  effectIssue?: (design: StripEffectDesign, record?: StripEffectRecord | null) => string | null
  /** That issue goes once the light is connected over Bluetooth. */
  needsConnection?: (design: StripEffectDesign, record?: StripEffectRecord | null) => boolean
  /** Why the target can't play anything now, in the user's words. */
  unavailableReason?: string | null
  /** Of the editor's button. */
  applyLabel?: string
}
