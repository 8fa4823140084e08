// A look for a group of strips. Those that are off come on with it, as a single one does.

import type { DeviceHub, LightGroupMemberResult } from '../../../device-hub'
import type { LightOrder } from '../control/light-desk'
import { powerPressOf } from '../control/light-facts'

type Hub = Pick<DeviceHub, 'askedPower' | 'executeLightGroupAction' | 'executeLightGroupPower'>

/** Carries out the orders one after the other. A press on a power button meanwhile overtakes what is left of them. */
export async function lightUpGroup(
  hub: () => Hub,
  { id, memberIds }: { id: string; memberIds: readonly string[] },
  areAllOn: boolean,
  orders: readonly LightOrder[],
): Promise<LightGroupMemberResult[]> {
  const presses = () => memberIds.map((memberId) => powerPressOf(hub(), memberId)).join()
  const pressesBefore = presses()
  const steps = orders.map(
    ([action, parameters]) =>
      () =>
        hub().executeLightGroupAction(id, action, parameters),
  )
  if (!areAllOn) steps.push(() => hub().executeLightGroupPower(id, true))

  let results: LightGroupMemberResult[] = []
  for (const step of steps) {
    if (presses() !== pressesBefore || (results.length > 0 && results.every(hasFailed))) break
    results = withNext(results, await step())
  }
  return results
}

const hasFailed = ({ status }: LightGroupMemberResult) => status === 'failed' || status === 'not_sent'

/** A strip has done what was asked once it has done all of it. */
const withNext = (before: readonly LightGroupMemberResult[], next: LightGroupMemberResult[]) =>
  next.map((result) => {
    const known = before.find(({ deviceId }) => deviceId === result.deviceId)
    return known && known.status !== 'executed' ? known : result
  })
