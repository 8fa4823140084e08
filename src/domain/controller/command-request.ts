// Commands to a controller, its lamps and groups, and questions about commands sent before.

import { parseControllerAction } from './actions'
import { asBoolean, asUuid, checked, demand, exactRecordOf, requestIdentity, variantOf } from './fields'
import {
  asControllerTarget,
  type ControllerCommandTarget,
  type ControllerTarget,
  parseControllerLightingTarget,
} from './targets'

const asControlRequest = exactRecordOf({
  ...requestIdentity,
  target: asControllerTarget,
  action: parseControllerAction,
})

export type ControllerControlRequest<Target extends ControllerTarget = ControllerTarget> = Omit<
  ReturnType<typeof asControlRequest>,
  'target'
> & { target: Target }

/** Outputs can only be switched. */
export const parseControllerControlRequest = checked(
  asControlRequest,
  ({ action, target }) => action.kind === 'power' || target.kind === 'child' || target.kind === 'group',
)

/** All outputs at once are switched by a master request, so a command names one output, lamp or group. */
export function asControlCommand(value: unknown): ControllerControlRequest<ControllerCommandTarget> {
  const request = parseControllerControlRequest(value)
  const { target } = request
  demand(target.kind !== 'controller-outputs')
  return { ...request, target }
}

/** Switches all three outputs together. */
export const parseControllerMasterRequest = exactRecordOf({ ...requestIdentity, on: asBoolean })
export type ControllerMasterRequest = ReturnType<typeof parseControllerMasterRequest>

const sentBefore = { ...requestIdentity, operationId: asUuid }

export const parseControllerCommandRequest = variantOf('operation', {
  control: { input: asControlCommand },
  master: { input: parseControllerMasterRequest },
  'last-lighting': { ...requestIdentity, target: parseControllerLightingTarget },
  status: sentBefore,
  'close-observation': sentBefore,
  recent: requestIdentity,
})
export type ControllerCommandRequest = ReturnType<typeof parseControllerCommandRequest>
