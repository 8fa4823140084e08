// All that the backend remembers, as plain JSON. Members in snake_case are rows as the tables hold them.

import type { AccountType, CloudYard, StripEffectRecord, YardRole } from '../../src/domain'
import type { ControllerRecords } from './devices/controller-records'
import type { DeviceCommand } from './devices/deliveries'
import type { Device } from './devices/devices'
import type { Run, StoredGroup, StoredScene } from './devices/runs'
import type { StripSchedules } from './edge-functions/light-schedules'

export type World = {
  /** Raise it with every change of these types: a world of another version is replaced by a new one. */
  version: 2
  tokenKey: string
  accounts: Account[]
  sessions: AuthSession[]
  mails: Mail[]
  organizations: { accountId: string; row: OrganizationRow }[]
  customers: CustomerYard[]
  yards: Yard[]
  areas: AreaRow[]
  handovers: Handover[]
  devices: Device[]
  commands: DeviceCommand[]
  scenes: StoredScene[]
  lightGroups: StoredGroup[]
  runs: Run[]
  effects: StripEffectRecord[]
  /** By the device's id. */
  stripSchedules: Record<string, StripSchedules>
  controllers: Record<string, ControllerRecords>
  /** By request id: what was asked, and the first answer. */
  answers: Record<string, { request: string; answer: unknown }>
}

export type Account = {
  id: string
  email: string
  passwordHash: string | null
  isConfirmed: boolean
  accountType: AccountType
  displayName: string | null
  avatarUrl: string | null
  createdAt: string
  updatedAt: string
}

/** Every refresh replaces the token. The newest stands first. */
export type AuthSession = { id: string; accountId: string; refreshTokens: string[] }

export type MailPurpose = 'signup' | 'email' | 'recovery'

type Mail = {
  to: string
  purpose: MailPurpose
  code: string
  sentAt: string
  isUsed: boolean
}

export type Yard = Omit<CloudYard, 'role' | 'ownerId' | 'countryCode'> & { members: Member[] }

export type Member = { accountId: string; role: YardRole; joinedAt: string }

export type AreaRow = {
  id: string
  yard_id: string
  name: string
  sort_order: number
  created_at: string
  updated_at: string
}

export type OrganizationRow = {
  id: string
  name: string
  contact_name: string
  logo_url: string | null
  service_phone: string | null
  service_email: string
  service_regions: string[]
  status: 'active'
  role: 'owner'
  created_at: string
  updated_at: string
}

export type Handover = { row: HandoverRow; formerMembers: Member[] }

export type HandoverRow = {
  id: string
  yard_id: string
  kind: 'installer_delivery' | 'member_owner_change'
  status: 'applied' | 'revoked'
  from_owner_id: string
  to_owner_id: string
  yard_name_snapshot: string
  initiated_at: string
  protected_until: string
  revoked_at: string | null
}

/** An installer's own record of a yard, which outlives the access to it. */
export type CustomerYard = {
  id: string
  accountId: string
  yardId: string
  yardName: string
  createdAt: string
  deliveredAt: string | null
  serviceRecords: ServiceRecordRow[]
}

export type ServiceRecordRow = {
  id: string
  yard_record_id: string
  record_type: 'installation' | 'maintenance' | 'note'
  service_date: string
  note: string | null
  created_at: string
}
