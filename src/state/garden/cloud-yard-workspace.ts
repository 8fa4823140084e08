/*
 * Builds the workspace shown for one yard of the cloud. The cloud's fields fill an empty workspace
 * first; then the lights, groups, channels, scenes, schedules, linkages and chosen area of the
 * edited copy are laid over it. An edited name or location is therefore replaced by the cloud's.
 */
import type { YardMember } from '../../cloud'
import type { CloudYard } from '../../domain'
import { tx } from '../../i18n'
import type { AccountWorkspace } from '../account'
import { createEmptyYardWorkspace, type WorkspaceMember, type YardWorkspace } from './yard-workspace'

type Account = Pick<AccountWorkspace, 'activeYard' | 'areas' | 'members' | 'protectionsByYard'> & {
  accountId: string | null
}

/** A yard of the cloud, completed with what only this phone's memory has of it. */
export function cloudYardWorkspace(yard: CloudYard, account: Account, edited?: YardWorkspace): YardWorkspace {
  // The account's areas and members are taken as those of the open yard, so another yard must not
  // be given them.
  const isActive = yard.id === account.activeYard?.id
  // An empty list lets the edited copy's members stand in below, so a yard that was open before
  // can still show its people.
  const members = isActive ? account.members.map((member) => workspaceMember(member, account.accountId)) : []
  const workspace = createEmptyYardWorkspace({
    id: yard.id,
    yardCode: yard.code,
    name: yard.name,
    location: yard.address ?? '',
    timezone: yard.timeZone,
    countryCode: yard.countryCode,
    longitude: yard.longitude,
    latitude: yard.latitude,
    role: yard.role,
    // Two people may have created the same area at once.
    areas: isActive ? [...new Set(account.areas.map(({ name }) => name))] : [],
    members: members.length > 0 ? members : (edited?.members ?? []),
    handoverProtection: account.protectionsByYard[yard.id] ?? null,
  })
  if (!edited) return workspace
  const { lights, lightGroups, channels, scenes, schedules, linkages } = edited
  // An empty choice counts as none and gives way to the new workspace's.
  const selectedArea = edited.selectedArea || workspace.selectedArea
  return { ...workspace, lights, lightGroups, channels, scenes, schedules, linkages, selectedArea }
}

function workspaceMember(member: YardMember, accountId: string | null): WorkspaceMember {
  // Empty names are skipped like null ones.
  const { userId, displayName, maskedEmail, role, accountType, installerOrganization, joinedAt } = member
  return {
    id: userId,
    name: displayName || maskedEmail || tx('yards.unnamedMember'),
    accountLabel: tx(accountType === 'installer' ? 'yards.installerAccount' : 'yards.corvaneAccount'),
    ...(maskedEmail !== null && { email: maskedEmail }),
    role,
    roleLabel: tx(`roles.${role}`),
    joinedAt,
    current: userId === accountId,
    accountType,
    installerOrganization,
  }
}
