import type { ComponentType } from 'react'
import type { YardRole } from '../domain'
import { useCorvane } from '../state/account'
import { useGarden } from '../state/garden'

type Here = { accountId: string | null; yardId: string; role: YardRole }

/** For editors: whoever becomes a guest can still read what they typed. */
export const inAnyRole = ({ accountId, yardId }: Here) => [accountId, yardId]

/**
 * A screen that begins anew, as if it had just been opened, for another account, garden or role: nothing that was typed,
 * chosen or read for the last one stays. `subjectOf` names the subject where it is less or more than these three.
 */
export function perGarden<Props extends object>(
  Screen: ComponentType<Props>,
  subjectOf: (here: Here, props: Props) => unknown = (here) => here,
) {
  return function ScreenPerGarden(props: Props) {
    const accountId = useCorvane((account) => account.accountId)
    const yardId = useGarden((garden) => garden.activeYardId)
    const role = useGarden(({ activeYard }) => activeYard.role)
    return <Screen key={JSON.stringify(subjectOf({ accountId, yardId, role }, props))} {...props} />
  }
}
