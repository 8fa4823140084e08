// A garden as the screens see it. "全部", "未分区" and the channels' Chinese values are stored data: they are compared
// as they stand, whatever the language.

import type { InstallerContact, OwnershipHandover } from '../../cloud'
import type { AccountType, RepeatRule, ScheduleDefinition, ScheduleTime, YardRole } from '../../domain'
import { tx } from '../../i18n'

/** The `selectedArea` that shows every area. */
export const allAreas = '全部'

/** The `area` of whatever stands in none. */
export const noArea = '未分区'

export type YardLight = {
  id: string
  name: string
  model: string
  /** An area's name. */
  area: string
  on: boolean
  online?: boolean
  visible?: boolean
  capabilities?: ('brightness' | 'color' | 'white' | 'effects')[]
}

export type YardLightGroup = { id: string; name: string; memberIds: string[]; visible?: boolean }

export type YardScene = { id: string; name: string; actionCount: number }

/** One of the twelve dry contacts that the yard's controller draft has. */
export type YardChannel = {
  /** 1 to 12. */
  id: number
  configured: boolean
  name: string
  type: '庭院门' | '喷泉' | '灌溉' | '车库门' | '电磁阀' | '其他'
  /** An area's name, or "未分区". */
  area: string
  /** Whether the contact stays closed or only pulses. */
  mode: '保持' | '点动/脉冲'
  pulseSeconds: number
  /** Normally open or normally closed. */
  polarity: '常开' | '常闭'
  visible: boolean
  /** Each remote action is confirmed first. */
  sensitive: boolean
  automationAllowed: boolean
  /** 0 reminds of nothing. */
  timeoutMinutes: number
  on: boolean
}

type ClockTime = Extract<ScheduleTime, { kind: 'clock' }>

/** "When this device changes, do that", as the linkage editor writes it. */
export type Linkage = {
  id: string
  name: string
  enabled: boolean
  trigger: string
  triggerDeviceId?: string
  triggerDeviceName?: string
  triggerFunction?: string
  action: string
  actionDeviceId?: string
  actionDeviceName?: string
  actionFunction?: string
  repeatRule?: RepeatRule
  activeTimeRange?: { start: ClockTime; end: ClockTime }
  meta: string
}

export type WorkspaceMember = {
  id: string
  name: string
  /** The kind of account, in words. */
  accountLabel: string
  /** Masked for members in the cloud. */
  email?: string
  phone?: string
  role: YardRole
  roleLabel: string
  /** A date and time. It tells people apart who have no names. */
  joinedAt?: string
  /** This is the signed-in user. */
  current?: boolean
  accountType?: AccountType
  installerOrganization?: InstallerContact | null
}

export type YardWorkspace = {
  id: string
  yardCode: string
  name: string
  location: string
  /** An IANA name. */
  timezone: string
  countryCode?: string
  longitude?: number | null
  latitude?: number | null
  /** The signed-in user's. */
  role: YardRole
  /** Their names. */
  areas: string[]
  /** The area chosen on the home tab, or "全部". */
  selectedArea: string
  lights: YardLight[]
  lightGroups: YardLightGroup[]
  channels: YardChannel[]
  scenes: YardScene[]
  schedules: ScheduleDefinition[]
  linkages: Linkage[]
  members: WorkspaceMember[]
  handoverProtection: OwnershipHandover | null
}

export function createEmptyYardWorkspace(fields: Partial<YardWorkspace> = {}): YardWorkspace {
  return {
    id: 'no-yard',
    yardCode: '',
    name: tx('home.myYard'),
    location: '',
    timezone: 'Asia/Shanghai',
    role: 'guest',
    areas: [],
    selectedArea: allAreas,
    lights: [],
    lightGroups: [],
    channels: defaultChannels(),
    scenes: [],
    schedules: [],
    linkages: [],
    members: [],
    handoverProtection: null,
    ...fields,
  }
}

const defaultChannels = () => Array.from({ length: 12 }, (_, index) => defaultChannel(index + 1))

const defaultChannel = (id: number): YardChannel => ({
  id,
  configured: false,
  name: `CH${id}`,
  type: '其他',
  area: noArea,
  mode: '保持',
  pulseSeconds: 1,
  polarity: '常开',
  visible: false,
  sensitive: false,
  automationAllowed: true,
  timeoutMinutes: 60,
  on: false,
})
