// The app doesn't use this yet.

import type { YardRole } from '../../domain'
import { tx } from '../../i18n'
import { createInitialYards, relocalizeMockYard, revealedDemoYard } from './demo-yards'
import type { OpenGardens } from './garden-source'
import type { YardWorkspace } from './yard-workspace'

/** For a build without a backend: three gardens in this phone's memory, which pretend to be real. */
export const openDemoGardens: OpenGardens = ({ toasts, now, update }) => {
  // The list and its yards are replaced with each change, never altered in place, so whoever
  // compares objects notices.
  let yards = createInitialYards().map(revealedDemoYard)
  let activeYardId = yards[0]?.id ?? ''

  // The id has to be set before `update()`, as whoever is told may ask for it at once.
  function open(yardId: string) {
    activeYardId = yardId
    update()
  }

  // Touches only the open yard and then reports the change, so callers that change more do so
  // before they call this.
  function changeMembers(change: (members: YardWorkspace['members']) => YardWorkspace['members']) {
    yards = yards.map((yard) =>
      yard.id === activeYardId ? { ...yard, members: change(yard.members) } : yard,
    )
    update()
  }

  return {
    accountId: () => 'local-demo',
    activeYardId: () => activeYardId,
    yards: () => yards,
    // Replaces the yard with the same id; an unknown id changes nothing. Doesn't call `update()`.
    keep(edited) {
      yards = yards.map((yard) => (yard.id === edited.id ? edited : yard))
    },
    // Doesn't call `update()` either.
    relocalize() {
      yards = yards.map(relocalizeMockYard)
    },

    switchYard: async (yardId) => open(yardId),
    // The new yard is in the list before it is opened, so one `update()` shows both.
    addYard(yard) {
      yards = [...yards, yard]
      open(yard.id)
    },
    // Finds someone for whatever address is given and never rejects.
    findMemberByEmail: async (email) => ({
      userId: `member-${email.toLowerCase()}`,
      displayName: nameIn(email),
      avatarUrl: null,
      maskedEmail: email,
      accountType: 'consumer',
      alreadyMember: false,
    }),
    async addMember(email, role) {
      const member = {
        id: `member-${now()}`,
        name: nameIn(email.trim()),
        accountLabel: tx('yards.emailAccount'),
        email: email.trim().toLowerCase(),
        ...inRole(role),
      }
      changeMembers((members) => [...members, member])
    },
    async updateMemberRole(memberId, role) {
      changeMembers((members) =>
        members.map((member) => (member.id === memberId ? { ...member, ...inRole(role) } : member)),
      )
    },
    async removeMember(memberId) {
      changeMembers((members) => members.filter(({ id }) => id !== memberId))
    },
    async deliverOwnershipToEmail() {
      toasts.getState().notify(tx('yards.noCloudDeliver'), { variant: 'info' })
    },
    // The yard's role changes first and silently, as `changeMembers` builds on the list it finds
    // and then reports both changes together.
    async assignOwnershipToMember(memberId) {
      yards = yards.map((yard) => (yard.id === activeYardId ? { ...yard, role: 'guest' } : yard))
      changeMembers((members) =>
        members.map((member) => {
          // Asked before the role is, so a member who already is the owner stays the owner.
          if (member.id === memberId) return { ...member, ...inRole('owner') }
          return member.role === 'owner' ? { ...member, ...inRole('guest') } : member
        }),
      )
    },
    async revokeOwnership() {
      toasts.getState().notify(tx('yards.noCloudRevoke'), { variant: 'info' })
    },
  }
}

/**
 * Role and label are made together so that they can't disagree.
 */
const inRole = (role: YardRole) => ({ role, roleLabel: tx(`roles.${role}`) })

/**
 * A text without "@" is taken whole.
 */
const nameIn = (email: string) => email.split('@')[0] ?? ''
