// The one way from the workspace to wherever gardens are kept.

import type { CloudSceneIcon } from '../cloud'
import type { CloudSceneAction, YardRole } from '../domain'
import type { LightCommandProgress, LightCommandRequest } from './light-command'
import type { WorkspaceSchedule, WorkspaceSnapshot } from './workspace'

/** Every operation fails once its signal is aborted. */
export type GardenPort = {
  load(signal: AbortSignal): Promise<WorkspaceSnapshot>
  /** Only a registration has a result. */
  auth(request: WorkspaceAuthRequest, signal: AbortSignal): Promise<RegistrationResult | undefined>
  /** A repeated attempt at the same change carries the same request id. */
  mutate(mutation: WorkspaceMutation, requestId: string, signal: AbortSignal): Promise<void>
  command(
    request: LightCommandRequest,
    signal: AbortSignal,
    onProgress: (progress: LightCommandProgress) => void,
  ): Promise<void>
}

export type RegistrationResult = { registration: 'signed-in' | 'confirmation-required' }

export type WorkspaceAuthRequest =
  | { operation: 'login'; email: string; password: string }
  | {
      operation: 'register'
      email: string
      password: string
      displayName?: string
      /** Where the link of the confirmation mail leads. */
      emailRedirectTo?: string
    }
  | { operation: 'sendOtp'; email: string; purpose?: CodePurpose }
  | { operation: 'forgot'; email: string }
  | { operation: 'verify'; email: string; code: string; purpose?: CodePurpose }
  /** Only after a recovery code was verified. */
  | { operation: 'reset'; password: string }
  | { operation: 'logout' }

export type CodePurpose = 'email' | 'signup' | 'recovery'

type YardFields = {
  name: string
  location: string
  timezone: string
  /** Left out, the yard keeps its position. */
  longitude?: number | null
  latitude?: number | null
}

/** A schedule belongs to a light or to a controller. */
export type ScheduleOwner = { yardId: string; deviceId?: string; controllerId?: string }

type StoredSchedule = ScheduleOwner & { id: string; expectedRevision?: number }

export type WorkspaceMutation =
  | { operation: 'selectYard'; yardId: string }
  | { operation: 'updateProfile'; name: string }
  | ({ operation: 'createYard' } & YardFields)
  | ({ operation: 'updateYard'; yardId: string } & YardFields)
  | { operation: 'removeYard'; yardId: string; confirmation: string }
  | { operation: 'saveArea'; yardId: string; id?: string; name: string }
  | { operation: 'removeArea'; yardId: string; id: string }
  | { operation: 'reorderAreas'; yardId: string; ids: string[] }
  | { operation: 'saveMember'; yardId: string; role: YardRole; memberId?: string; email?: string }
  | { operation: 'removeMember'; yardId: string; id?: string }
  | { operation: 'transfer'; yardId: string; memberId: string; confirmation: string }
  | { operation: 'revokeOwnership'; yardId: string; handoverId: string; confirmation: string }
  | {
      operation: 'bindDevice'
      yardId: string
      lookupKind: 'mac' | 'serial'
      /** The MAC address or the serial number. */
      serial: string
      name: string
      areaId?: string | null
    }
  | {
      operation: 'saveDevice'
      yardId: string
      id: string
      name: string
      areaId: string | null
      visible: boolean
    }
  | {
      operation: 'removeDevice'
      yardId: string
      id: string
      confirmation: string
      physicalRemovalConfirmed: boolean
    }
  | { operation: 'applyYardLocation'; yardId: string; deviceId: string }
  | {
      operation: 'saveGroup'
      yardId: string
      group: {
        id: string
        name: string
        areaId: string | null
        memberIds: string[]
        homeVisible?: boolean
        revision?: number
      }
    }
  | { operation: 'removeGroup'; yardId: string; id: string; expectedRevision?: number }
  | {
      operation: 'saveScene'
      yardId: string
      scene: {
        id: string
        name: string
        icon?: CloudSceneIcon
        revision?: number
        actions: WorkspaceSceneAction[]
      }
    }
  | { operation: 'removeScene'; yardId: string; id: string; expectedRevision?: number }
  | { operation: 'saveSchedule'; yardId: string; schedule: WorkspaceSchedule; controllerId?: string }
  | ({ operation: 'removeSchedule' } & StoredSchedule)
  | ({ operation: 'setScheduleEnabled'; enabled: boolean } & StoredSchedule)
  | ({ operation: 'syncSchedules' } & ScheduleOwner)

/** Without a kind it is for a device. */
export type WorkspaceSceneAction = Omit<CloudSceneAction, 'targetKind'> & Partial<CloudSceneAction>
