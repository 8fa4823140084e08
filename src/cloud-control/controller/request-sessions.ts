// The app doesn't use this yet.

// A request that got no clear answer may have been carried out. Only it may be sent again, under the same request id,
// until its outcome is known.

import { isDeterministicFailure, UnansweredWrites } from '../../cloud'
import type { ControllerCommandTarget, ControllerControlRequest, ControllerOperation } from '../../domain'
import type { CloudMultiChannelPort } from './cloud-multi-channel-port'
import { controllerTargetKey } from './target-key'

type CommandRequest = ControllerControlRequest<ControllerCommandTarget>

export type ControllerCommandSession = ReturnType<typeof createControllerCommandSession>

/** Commands to outputs, lamps and groups, with one unsettled request for each of them. */
export function createControllerCommandSession(
  port: Pick<CloudMultiChannelPort, 'control'>,
  createRequestId: () => string,
) {
  const pending = new UnansweredWrites<CommandRequest>(() => {
    throw new Error('原操作尚未确认，请先刷新或重试原操作')
  })

  function observe(operations: readonly ControllerOperation[]) {
    const settled = new Set(operations.filter(({ terminal }) => terminal).map(({ requestId }) => requestId))
    pending.settleWhere(({ requestId }) => settled.has(requestId))
  }

  return {
    async submit(command: Omit<CommandRequest, 'requestId'>): Promise<ControllerOperation> {
      if (!port.control) throw new Error('controller_control_unavailable')
      const key = [command.yardId, command.controllerId, controllerTargetKey(command.target)].join(':')
      const create = () => ({ ...command, requestId: createRequestId() })
      const request = pending.begin(key, command.action, create)
      try {
        const operation = await port.control(request)
        observe([operation])
        return operation
      } catch (failure) {
        if (isDeterministicFailure(failure)) pending.settle(key, request)
        throw failure
      }
    },

    /** Lets go of the requests whose operations have come to their end. */
    observe,
  }
}

export type ControllerMutationSession<Input, Result> = {
  submit(input: Input): Promise<Result>
  /** The unsettled request. */
  getPending(): (Input & { requestId: string }) | null
}

/** Changes of one kind, with at most one that is unsettled. */
export function createControllerMutationSession<Input extends { requestId?: string }, Result>(
  send: (request: Input & { requestId: string }) => Promise<Result>,
  createRequestId: () => string,
): ControllerMutationSession<Input, Result> {
  const pending = new UnansweredWrites<Input & { requestId: string }>(() => {
    throw new Error('原请求尚未确认，请先重试原操作')
  })

  return {
    async submit(input: Input): Promise<Result> {
      const { requestId: _, ...content } = input
      const request = pending.begin('', content, () => ({ ...input, requestId: createRequestId() }))
      return pending.send('', request, send, isDeterministicFailure)
    },

    getPending: () => pending.get(''),
  }
}
