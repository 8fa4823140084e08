import type { StoreApi } from 'zustand'
import type { MemberDirectoryMatch } from '../../cloud'
import type { AccountType, ScheduleDefinition, YardRole } from '../../domain'
import type { ScheduleChanges } from '../../storage/local-schedule-repository'
import type { ToastState } from '../toast'
import type {
  Linkage,
  YardChannel,
  YardLight,
  YardLightGroup,
  YardScene,
  YardWorkspace,
} from './yard-workspace'

/** Whatever is said to change a light, a group, a channel, a scene or a linkage stays in this phone's memory. */
export type GardenState = Pick<ToastState, 'toast' | 'notify' | 'clearToast'> & {
  yards: YardWorkspace[]
  /** An empty one when the account has none. */
  activeYard: YardWorkspace
  /** "" when there is none. */
  activeYardId: string
  /** False for guests, and without a garden. Components ask `useMayControl()`. */
  canControl: boolean
  /** The same. */
  canEdit: boolean
  accountType: AccountType

  switchYard(yardId: string): Promise<void>
  /** Takes a name, or "全部". */
  setArea(area: string): void
  /** Without `on` it becomes the opposite; so with groups and channels. */
  toggleLight(lightId: string, on?: boolean): void
  addLight(light: YardLight): void
  updateLight(lightId: string, fields: Partial<YardLight>): void
  toggleGroup(groupId: string, on?: boolean): void
  saveGroup(group: YardLightGroup): void
  toggleChannel(channelId: number, on?: boolean): void
  updateChannel(channel: YardChannel): void
  saveScene(scene: YardScene): void
  /** Schedules are kept in this phone's database. */
  saveSchedule(schedule: ScheduleDefinition): Promise<void>
  removeSchedule(scheduleId: string): Promise<void>
  /** Makes all changes or none, and shows them at once. They are asked for once it is their turn. */
  changeSchedules(changesOf: () => ScheduleChanges): Promise<void>
  toggleSchedule(scheduleId: string, enabled: boolean): Promise<void>
  saveLinkage(linkage: Linkage): void
  toggleLinkage(linkageId: string, enabled: boolean): void
  /** Only a build without a backend shows it. */
  addYard(yard: YardWorkspace): void
  updateYard(fields: Partial<YardWorkspace>): void
  findMemberByEmail(email: string): Promise<MemberDirectoryMatch>
  addMember(email: string, role: YardRole, userId?: string): Promise<void>
  updateMemberRole(memberId: string, role: YardRole): Promise<void>
  removeMember(memberId: string): Promise<void>
  deliverOwnershipToEmail(email: string): Promise<void>
  assignOwnershipToMember(memberId: string): Promise<void>
  revokeOwnership(handoverId: string, yardNameConfirmation: string): Promise<void>
}

export type GardenStore = StoreApi<GardenState> & {
  /** Follows the account, the toasts and the language. Gives the function that ends it. */
  start(): () => void
}
