import type { CorvaneStore } from '../account'
import type { ToastStore } from '../toast'
import type { GardenState } from './garden-state'
import type { YardWorkspace } from './yard-workspace'

/** Where the gardens come from, and what happens there. */
export type GardenSource = Pick<
  GardenState,
  | 'switchYard'
  | 'addYard'
  | 'findMemberByEmail'
  | 'addMember'
  | 'updateMemberRole'
  | 'removeMember'
  | 'deliverOwnershipToEmail'
  | 'assignOwnershipToMember'
  | 'revokeOwnership'
> & {
  /** Whose they are. */
  accountId(): string | null
  /** Of the one that is open; "" when there is none. */
  activeYardId(): string
  /** Without the schedules that this phone stores. */
  yards(): YardWorkspace[]
  /** Keeps what the user has changed in memory only. */
  keep(edited: YardWorkspace): void
  /** The app speaks another language now. */
  relocalize(): void
}

export type OpenGardens = (surroundings: {
  account: CorvaneStore
  toasts: ToastStore
  now: () => number
  /** To be called after every change. */
  update: () => void
}) => GardenSource
