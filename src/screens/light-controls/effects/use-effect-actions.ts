import { useEffect } from 'react'
import { isCancellation } from '../../../device-control'
import { type OneAction, useOneAction } from '../../one-action'
import { isOver } from '../../visit'
import type { StripEffectApplication, StripEffectContext } from './contract'

/**
 * One thing at a time for one target. What is cut off by the end of its context says nothing, and leaves the next
 * context free.
 */
export function useEffectActions<Mark>(
  cloud: StripEffectContext,
  { local }: StripEffectApplication,
  deviceTools: boolean,
): OneAction<Mark> & { runAnywhere: OneAction<Mark>['run'] } {
  const { signal } = cloud
  const action = useOneAction<Mark>(() => () => !isOver(signal))
  const { release } = action
  // biome-ignore lint/correctness/useExhaustiveDependencies: each signal is a context of its own
  useEffect(() => release, [signal])

  return {
    ...action,
    /** For what goes on without its context, such as a deletion. */
    runAnywhere: action.run,
    async run(mark, work, failure) {
      if (isOver(signal)) return
      const unlessCutOff = (error: unknown) => {
        if (!isCancellation(error, signal)) throw error
      }
      await action.run(mark, (...checks) => work(...checks).catch(unlessCutOff), failure)
      // Whatever went through the cloud may still be on its way.
      if (!isOver(signal) && deviceTools && !local.ready) cloud.queryCommand().catch(() => {})
    },
  }
}
