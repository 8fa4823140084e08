// What the app knows of the signed-in account and of its gardens in the cloud.

import type { StoreApi } from 'zustand'
import type {
  AccountCapabilities,
  CloudYardInput,
  CloudYardUpdate,
  InstallerOrganization,
  InstallerOrganizationInput,
  MemberDirectoryMatch,
  OwnershipHandover,
  Session,
  YardMember,
} from '../../cloud'
import type { AccountProfile, CloudArea, CloudYard, YardRole } from '../../domain'

/** "unconfigured" stays for good: the build has no backend. "loading" lasts until the stored session is read. */
type AuthStatus = 'unconfigured' | 'loading' | 'signed-in' | 'signed-out'

/** "cache" is the copy on this phone, "remote" the cloud. */
type WorkspaceSource = 'none' | 'cache' | 'remote'

/** The garden itself where there is no role left. */
export type LostRight = {
  yardName: string
  roleLeft: 'user' | 'guest' | null
  /** In front of the user. */
  wasOpen: boolean
}

/** Everything that belongs to one account, and goes with it. */
export type AccountWorkspace = {
  profile: AccountProfile | null
  capabilities: AccountCapabilities | null
  installerOrganization: InstallerOrganization | null
  /** In the cloud's order. */
  yards: CloudYard[]
  /** One of `yards`. */
  activeYard: CloudYard | null
  /** The active yard's. */
  areas: CloudArea[]
  /** The active yard's; none until they were read for it. */
  members: YardMember[]
  /** By yard id: the handover that can still be taken back. */
  protectionsByYard: Record<string, OwnershipHandover | null>
  workspaceSource: WorkspaceSource
  /** The last right that somebody else has taken from the user. */
  lostRight: LostRight | null
}

export type CorvaneState = AccountWorkspace & {
  authStatus: AuthStatus
  /** Null also while an account works from the copy on this phone. */
  session: Session | null
  accountId: string | null
  /** The service has ended the session, so nobody is signed in any more. */
  isSessionOver: boolean
  loadingData: boolean
  /** There is something to show, or nothing to wait for. */
  dataReady: boolean
  /** The last load's failure, in the user's words. */
  error: string | null

  /** Reads everything again and opens the given yard. A failure goes to `error`. */
  refresh(yardId?: string): Promise<void>
  /** Reads only the yards and the active yard's areas again, once everything was read. A failure goes to `error`. */
  refreshHome(): Promise<void>
  /** Opens the new yard. */
  createYard(yard: CloudYardInput): Promise<CloudYard>
  updateYard(yardId: string, yard: CloudYardUpdate): Promise<void>
  removeYard(yardId: string): Promise<void>
  createArea(yardId: string, name: string): Promise<CloudArea>
  findMemberByEmail(yardId: string, email: string): Promise<MemberDirectoryMatch>
  /** `userId` is whom the address belongs to: members are listed without it. */
  addMemberByEmail(yardId: string, email: string, role: YardRole, userId?: string): Promise<YardMember>
  updateMemberRole(yardId: string, userId: string, role: YardRole): Promise<YardMember>
  removeMember(yardId: string, userId: string): Promise<void>
  deliverOwnershipByEmail(yardId: string, email: string): Promise<OwnershipHandover>
  assignOwnershipToMember(yardId: string, userId: string): Promise<OwnershipHandover>
  /** `yardNameConfirmation` is the yard's name as the user typed it. */
  revokeOwnership(handoverId: string, yardNameConfirmation: string): Promise<OwnershipHandover>
  updateInstallerOrganization(organization: InstallerOrganizationInput): Promise<InstallerOrganization>
  /** Ignores an id that `yards` doesn't hold. */
  switchYard(yardId: string): Promise<void>
  signOut(): Promise<void>
  /** From here on a code by mail opens the way to a new password, not the app. */
  beginPasswordRecovery(): void
  /** The new password is saved: whoever proved the address is signed in. */
  completePasswordRecovery(): Promise<void>
  /** For whoever turned back before saving a new password. Without a recovery it does nothing. */
  leavePasswordRecovery(): Promise<void>
  clearError(): void
}

export type CorvaneStore = StoreApi<CorvaneState> & {
  /** Reads the stored session and follows the account from there on. Gives the function that ends it. */
  start(): () => void
}
