import { recordErrorDiagnostic } from '../../cloud'
import { tx } from '../../i18n'
import { cloudYardWorkspace } from './cloud-yard-workspace'
import type { OpenGardens } from './garden-source'
import type { YardWorkspace } from './yard-workspace'

/** The gardens of the account, which the cloud keeps. */
export const openCloudGardens: OpenGardens = ({ account, toasts }) => {
  /** What the user has changed in memory only, by account and yard. */
  const edits = new Map<string, YardWorkspace>()
  const keyOf = (yardId: string) => `${account.getState().accountId ?? 'signed-out'}:${yardId}`

  function activeYardId() {
    const { activeYard, yards } = account.getState()
    return activeYard?.id ?? yards[0]?.id ?? ''
  }

  return {
    accountId: () => account.getState().accountId,
    activeYardId,
    yards() {
      const state = account.getState()
      return state.yards.map((yard) => cloudYardWorkspace(yard, state, edits.get(keyOf(yard.id))))
    },
    keep: (edited) => void edits.set(keyOf(edited.id), edited),
    // What the user has written stays as it is, and all else is put into words anew with every change.
    relocalize() {},

    async switchYard(yardId) {
      const openId = activeYardId()
      try {
        await account.getState().switchYard(yardId)
      } catch (failure) {
        recordErrorDiagnostic(failure)
        // It may be open though the phone can't remember it.
        if (activeYardId() !== openId) return
        toasts.getState().notify(tx('yards.switchFailed'), { variant: 'error' })
      }
    },
    addYard() {},
    findMemberByEmail: (email) => account.getState().findMemberByEmail(activeYardId(), email),
    async addMember(email, role, userId) {
      await account.getState().addMemberByEmail(activeYardId(), email, role, userId)
    },
    async updateMemberRole(memberId, role) {
      await account.getState().updateMemberRole(activeYardId(), memberId, role)
    },
    removeMember: (memberId) => account.getState().removeMember(activeYardId(), memberId),
    async deliverOwnershipToEmail(email) {
      await account.getState().deliverOwnershipByEmail(activeYardId(), email)
    },
    async assignOwnershipToMember(memberId) {
      await account.getState().assignOwnershipToMember(activeYardId(), memberId)
    },
    async revokeOwnership(handoverId, yardNameConfirmation) {
      await account.getState().revokeOwnership(handoverId, yardNameConfirmation)
    },
  }
}
