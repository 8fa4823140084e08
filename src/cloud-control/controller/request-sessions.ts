// A request that got no clear answer may have been carried out. It is kept, and only it may be sent again, under
// the same request id, until its outcome is known.

import type {
  ControllerCommandTarget,
  ControllerControlRequest,
  ControllerOperation,
} from '../../domain/controller'
import type { CloudMultiChannelPort } from './cloud-multi-channel-port'
import { isSettledBy } from './refused-request'
import { controllerTargetKey } from './target-key'

type CommandRequest = ControllerControlRequest<ControllerCommandTarget>

export type ControllerCommandSession = ReturnType<typeof createControllerCommandSession>

/** Commands to outputs, lamps and groups, with one unsettled request for each of them. */
export function createControllerCommandSession(
  port: Pick<CloudMultiChannelPort, 'control'>,
  createRequestId: () => string,
) {
  const pending = new Map<string, CommandRequest>()

  function observe(operations: readonly ControllerOperation[]) {
    const settled = new Set(operations.filter(({ terminal }) => terminal).map(({ requestId }) => requestId))
    for (const [key, { requestId }] of pending) {
      if (settled.has(requestId)) pending.delete(key)
    }
  }

  return {
    async submit(command: Omit<CommandRequest, 'requestId'>): Promise<ControllerOperation> {
      if (!port.control) throw new Error('controller_control_unavailable')
      const key = [command.yardId, command.controllerId, controllerTargetKey(command.target)].join(':')
      const unsettled = pending.get(key)
      if (unsettled && JSON.stringify(unsettled.action) !== JSON.stringify(command.action)) {
        throw new Error('原操作尚未确认，请先刷新或重试原操作')
      }

      const request = unsettled ?? { ...command, requestId: createRequestId() }
      pending.set(key, request)
      try {
        const operation = await port.control(request)
        observe([operation])
        return operation
      } catch (failure) {
        if (isSettledBy(failure) && pending.get(key) === request) pending.delete(key)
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
  type Pending = { key: string; request: Input & { requestId: string } }
  let pending: Pending | null = null
  const settle = (settled: Pending) => {
    if (pending === settled) pending = null
  }

  return {
    async submit(input: Input): Promise<Result> {
      const { requestId: _, ...content } = input
      const key = JSON.stringify(content)
      if (pending && pending.key !== key) throw new Error('原请求尚未确认，请先重试原操作')

      pending ??= { key, request: { ...input, requestId: createRequestId() } }
      const submitted = pending
      try {
        const result = await send(submitted.request)
        settle(submitted)
        return result
      } catch (failure) {
        if (isSettledBy(failure)) settle(submitted)
        throw failure
      }
    },

    getPending: () => pending?.request ?? null,
  }
}
