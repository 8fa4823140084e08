// One form makes one garden. An attempt without an answer may have made it, so the next one first sends the very same
// request again, and then gives the garden whatever the form says by now.

import { type CloudYardInput, createIdempotentRequestTracker, isRefused } from '../../cloud'
import type { CorvaneState } from '../../state/account'
import { createCloudYardInput, createCloudYardUpdateInput, type YardFields } from './yard-input'

type Account = Pick<CorvaneState, 'accountId' | 'areas' | 'createArea' | 'createYard' | 'updateYard'>

export function createYardCreation(account: () => Account) {
  const requests = createIdempotentRequestTracker()
  let unanswered: CloudYardInput | null = null

  async function make(input: CloudYardInput) {
    unanswered = input
    try {
      return await account().createYard(input)
    } catch (failure) {
      if (isRefused(failure)) unanswered = null
      throw failure
    }
  }

  async function change(yardId: string, fields: YardFields) {
    const { accountId, areas, createArea, updateYard } = account()
    await updateYard(yardId, createCloudYardUpdateInput(requests, fields, accountId, yardId))
    const missing = fields.initialAreas?.filter((name) => areas.every((area) => area.name !== name)) ?? []
    for (const name of missing) await createArea(yardId, name)
  }

  function forget() {
    unanswered = null
    requests.clear()
  }

  return {
    async create(fields: YardFields) {
      const first = unanswered
      const input = createCloudYardInput(requests, fields, account().accountId)
      const isAnother = first !== null && first.requestId !== input.requestId
      const yard = await make(isAnother ? first : input)
      if (isAnother) await change(yard.id, fields)
      forget()
    },
    /** For another account. */
    forget,
  }
}
