import { useRef } from 'react'
import { failureMessage } from '../../../cloud'
import { type DeviceHub, isOutdatedWish, type LightGroupMemberResult } from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import { useDevicesStore } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'
import { groupRunSummary } from './group-run-summary'

/** Null while a command is on its way. */
export type ShowGroupResult = (text: string | null, failedIds?: readonly string[]) => void

/**
 * Sends a group's commands, also while others are on their way: the strips obey in the order of the presses. How each went, and
 * which strips didn't obey, is given to `onResult`. A toast tells it also to somebody who has left the screen meanwhile: the
 * lights out there change all the same.
 */
export function useGroupCommands(groupName: string, onResult: ShowGroupResult) {
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const query = useOneAction()
  const lastRun = useRef(0)

  function fail(error: unknown, failure: MessageKey) {
    const fallbackMessage = tx(failure)
    onResult(failureMessage(error, fallbackMessage))
    reportError(error, { fallbackMessage, about: groupName })
  }

  return {
    isAsking: useRunning(query, (running) => running !== null),

    /** False when the lights didn't take it: it has failed, or was overtaken by something else than the next command here. */
    async run(command: (hub: DeviceHub) => Promise<LightGroupMemberResult[]>, failure: MessageKey) {
      lastRun.current += 1
      const id = lastRun.current
      onResult(null)
      try {
        const { text, variant, failedIds } = groupRunSummary(await command(hub.getState()))
        onResult(text, failedIds)
        notify(text, { variant })
        void hub.getState().refreshDevices()
      } catch (error) {
        if (isOutdatedWish(error)) return id !== lastRun.current
        fail(error, failure)
        return false
      }
      return true
    },

    /** What the cloud knows by now of the group's last command. */
    queryLatest: (groupId: string) =>
      query.run(true, async () => {
        try {
          const results = await hub.getState().getLightGroupStatus(groupId)
          const summary = results && groupRunSummary(results)
          onResult(summary?.text ?? tx('groups.noCloudRun'), summary?.failedIds)
        } catch (error) {
          fail(error, 'groups.effectFailed')
        }
      }),
  }
}
