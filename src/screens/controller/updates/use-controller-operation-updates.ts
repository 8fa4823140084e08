/*
 * Makes an update item for each open command of a controller, or for the newest one to a target.
 * The commands come from the api, openOperations selects them, operationUpdate words them, and the
 * buttons are added here. All buttons share one action per visit, so while one runs they are all
 * disabled.
 */
import { controllerTargetKey } from '../../../cloud-control'
import type { ControllerLightingTarget } from '../../../domain'
import { useTx } from '../../../i18n'
import type { MultiChannelLightRouteSource } from '../../../state/lamps'
import { useErrorFeedback } from '../../../ui'
import { useRunning } from '../../one-action'
import { isOver, useVisit } from '../../visit'
import { useVisitAction } from '../../visit-action'
import { canEndWait } from '../source'
import type { DeviceUpdateItem } from './device-update'
import { hasAnyFailed, openOperations, operationUpdate } from './operation-updates'

/** Commands without an answer yet: the controller's newest, or the last one to a target. */
export function useControllerOperationUpdates(
  api: MultiChannelLightRouteSource,
  target?: ControllerLightingTarget,
) {
  const t = useTx()
  const reportError = useErrorFeedback()
  const scope = [api.observationScopeKey, api.device.id, target ? controllerTargetKey(target) : null]
  const { signal } = useVisit(...scope)
  const action = useVisitAction(signal)
  const disabled = useRunning(action, Boolean)

  // A failure is reported only to who is still on this visit. Success gets no notice.
  function act(work: () => Promise<void>) {
    if (isOver(signal)) return
    void action.run(true, async (isStillHere) => {
      await work().catch((failure) => isStillHere() && reportError(failure))
    })
  }

  // In other modes than the cloud there are no items, and isConfirmed below is then true whatever
  // the commands say.
  const operations = api.mode === 'cloud' ? openOperations(api.operations, target) : []
  const items = operations.map((operation): DeviceUpdateItem => {
    const { operationId } = operation
    const { closeObservation } = api
    // Both the command itself and the api have to allow it. The result also goes into the facts,
    // so the hint about closing and the button mostly appear together.
    const isClosable = canEndWait(operation) && api.canCloseObservation?.(operationId) === true
    const facts = { isTimedOut: api.timedOutOperationIds.has(operationId), canEndWait: isClosable }
    return {
      ...operationUpdate(operation, facts, api.device, t),
      ...(isClosable &&
        closeObservation && {
          action: {
            label: t('controllerCloud.closeObservation'),
            disabled,
            onPress: () => act(() => closeObservation(operationId)),
          },
        }),
      refreshAction: {
        label: t('controllerCloud.refreshOperation'),
        disabled,
        onPress: () => act(api.refreshDetail),
      },
    }
  })
  // This looks at the same newest commands as the items do, so an old failure behind a newer
  // command to the same target doesn't count.
  const isConfirmed = api.mode !== 'cloud' || !hasAnyFailed(api.operations, target)
  return { items, isConfirmed, scopeKey: JSON.stringify(scope) }
}
