import { useRef } from 'react'
import { failureMessage } from '../../../cloud'
import { type DeviceHub, isOutdatedWish, type LightGroupMemberResult } from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import { useDevicesStore } from '../../../state/devices'
import { silentStrips } from '../../../state/silent-strip'
import { useToast } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'
import { groupRunSummary, newestResults } from './group-run-summary'

/** Null while a command is on its way. */
export type ShowGroupResult = (text: string | null, failedIds?: readonly string[]) => void

export type GroupCommands = ReturnType<typeof useGroupCommands>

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
  const last = useRef<{ answer: Promise<LightGroupMemberResult[]>; failure: MessageKey } | null>(null)

  function fail(error: unknown, failure: MessageKey) {
    const fallbackMessage = tx(failure)
    const silence = silentStrips(error)
    onResult(silence?.message ?? failureMessage(error, fallbackMessage))
    reportError(error, { fallbackMessage, about: groupName, ...silence })
  }

  return {
    isAsking: useRunning(query, (running) => running !== null),

    /** False when no light took it: it has failed, or was overtaken by another than the next of its kind. */
    async run(command: (hub: DeviceHub) => Promise<LightGroupMemberResult[]>, failure: MessageKey) {
      const answer = command(hub.getState())
      last.current = { answer, failure }
      onResult(null)
      try {
        const results = await answer
        const { text, variant, failedIds } = groupRunSummary(results)
        onResult(text, failedIds)
        notify(text, { variant })
        void hub.getState().refreshDevices()
        return failedIds.length < results.length
      } catch (error) {
        if (isOutdatedWish(error)) return last.current?.answer !== answer && last.current?.failure === failure
        fail(error, failure)
        return false
      }
    },

    /** What became of the group's last command: the one sent here, else the last that the cloud knows. */
    queryLatest: (groupId: string) =>
      query.run(true, async () => {
        try {
          const sent = last.current
          const { getLightGroupStatus } = hub.getState()
          const known = await sent?.answer.catch(() => null)
          const results = sent
            ? known && (await newestResults(getLightGroupStatus, groupId, known))
            : await getLightGroupStatus(groupId)
          if (sent !== last.current) return
          const summary = results && groupRunSummary(results)
          const nothingKnown = tx(sent ? 'groups.resultUnconfirmed' : 'groups.noCloudRun')
          onResult(summary?.text ?? nothingKnown, summary?.failedIds)
        } catch (error) {
          fail(error, 'groups.effectFailed')
        }
      }),
  }
}
