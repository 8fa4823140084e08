// A look for a group of strips. Those that are off come on with it, as a single one does.

import { type Command, whatItSets } from '../../../device-control'
import {
  type DeviceHub,
  isOutdatedWish,
  type LightGroupMemberResult,
  type Wish,
  type Wished,
} from '../../../device-hub'
import type { LightOrder } from '../control/light-desk'

type Hub = Pick<DeviceHub, 'ask' | 'executeLightGroupAction' | 'executeLightGroupPower'>

/** Carries out the orders one after the other. A press on a power button meanwhile overtakes what is left of them. */
export function lightUpGroup(
  hub: () => Hub,
  { id, memberIds }: { id: string; memberIds: readonly string[] },
  areAllOn: boolean,
  orders: readonly LightOrder[],
): Promise<LightGroupMemberResult[]> {
  return hub().ask(memberIds, wishedBy(orders, areAllOn), async (wish) => {
    const steps = orders.map(
      ([action, parameters]) =>
        () =>
          hub().executeLightGroupAction(id, action, parameters, wish),
    )
    if (!areAllOn) steps.push(() => hub().executeLightGroupPower(id, true, undefined, wish))

    let results: LightGroupMemberResult[] = []
    for (const step of steps) {
      if (results.length > 0 && results.every(hasFailed)) break
      results = withNext(results, await step().catch(skipOvertaken(wish, results)))
    }
    return results
  })
}

/** Something newer may take the place of one order only. */
const skipOvertaken = (wish: Wish, results: LightGroupMemberResult[]) => (error: unknown) => {
  if (isOutdatedWish(error) && wish.isWanted()) return results
  throw error
}

const wishedBy = (orders: readonly LightOrder[], areAllOn: boolean): Wished =>
  Object.assign(
    areAllOn ? {} : { on: true },
    ...orders.map(([action, parameters]) => whatItSets({ action, parameters } as Command)),
  )

const hasFailed = ({ status }: LightGroupMemberResult) => status === 'failed' || status === 'not_sent'

/** A strip has done what was asked once it has done all of it. */
const withNext = (before: readonly LightGroupMemberResult[], next: LightGroupMemberResult[]) =>
  next.map((result) => {
    const known = before.find(({ deviceId }) => deviceId === result.deviceId)
    return known && known.status !== 'executed' ? known : result
  })
