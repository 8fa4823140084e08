import { failureMessage } from '../../../cloud'
import type { DeviceHub, LightGroupMemberResult } from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import { useDevicesStore } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'
import { groupRunSummary } from './group-run-summary'

/**
 * Sends a group's commands, one at a time. How each went is given to `onResult`, and told in a toast also to somebody who
 * has left the screen meanwhile: the lights out there change all the same.
 */
export function useGroupCommands(onResult: (text: string | null) => void) {
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const action = useOneAction<'command' | 'query'>()
  const running = useRunning(action, (mark) => mark)

  /** Tells whether it was done. */
  async function attempt(mark: 'command' | 'query', work: () => Promise<void>, failure: MessageKey) {
    let isDone = false
    await action.run(mark, async () => {
      try {
        await work()
        isDone = true
      } catch (error) {
        const fallbackMessage = tx(failure)
        onResult(failureMessage(error, fallbackMessage))
        reportError(error, { fallbackMessage })
      }
    })
    return isDone
  }

  return {
    running,

    run: (command: (hub: DeviceHub) => Promise<LightGroupMemberResult[]>, failure: MessageKey) =>
      attempt(
        'command',
        async () => {
          onResult(null)
          const { text, variant } = groupRunSummary(await command(hub.getState()))
          await hub.getState().refreshDevices()
          onResult(text)
          notify(text, { variant })
        },
        failure,
      ),

    /** What the cloud knows by now of the group's last command. */
    queryLatest: (groupId: string) =>
      attempt(
        'query',
        async () => {
          const results = await hub.getState().getLightGroupStatus(groupId)
          onResult(results ? groupRunSummary(results).text : tx('groups.noCloudRun'))
        },
        'groups.effectFailed',
      ),
  }
}
