// What a press does that switches a light strip, a group of them or a scene, and what it says afterwards. Any of them may be
// pressed while others are on their way: the lights obey in the order of the presses.

import type { CloudScene } from '../../cloud'
import type { DeviceHub, YardLightGroup } from '../../device-hub'
import type { LocalDevice } from '../../domain'
import { tx } from '../../i18n'
import type { Readable } from '../../state/active-workspace'
import type { ErrorFeedbackOptions, ReportError } from '../../state/error-feedback'
import type { GroupExecutionsState, SceneExecutionsState } from '../../state/executions/contract'
import { groupExecutionFeedback } from '../../state/executions/group-run-result'
import { receiptFailure } from '../../state/receipt-failure'
import { silentStrip, silentStrips } from '../../state/silent-strip'
import type { ToastState } from '../../state/toast'
import { refuseGuest } from '../refuse-guest'
import type { KeepWatch } from '../still-here'
import { cloudRunFeedback } from './run-feedback'

/**
 * The stores are passed as readables rather than as values, so every press sees the rights and
 * state of its own moment. That also lets these functions work without hooks.
 */
type LightSwitchDependencies = {
  hub: Readable<DeviceHub>
  garden: Readable<{ canControl: boolean }>
  groups: Readable<Pick<GroupExecutionsState, 'strip'>>
  scenes: Readable<Pick<SceneExecutionsState, 'execute'>>
  notify: ToastState['notify']
  reportError: ReportError
  keepWatch: KeepWatch
}

export type LightSwitches = ReturnType<typeof createLightSwitches>

export function createLightSwitches(dependencies: LightSwitchDependencies) {
  const { hub, garden, groups, scenes, notify, reportError, keepWatch } = dependencies

  // The frame around every press: check the right, do the work, then tell the outcome. `work`
  // returns the toast to show, or null for silence, and must throw for a failure, which
  // `failureOf` then puts into words.
  async function press(
    work: () => Promise<{ text: string; options?: Parameters<typeof notify>[1] } | null>,
    failureOf: (error: unknown) => ErrorFeedbackOptions,
  ) {
    // Stands before the work, so nothing is sent for somebody without the right.
    if (!garden.getState().canControl) return refuseGuest(notify)
    // Begun before the work, so that neither news nor an error appears once the user has left. The
    // command itself isn't called back.
    const isStillHere = keepWatch()
    try {
      const news = await work()
      if (news && isStillHere()) notify(news.text, news.options)
    } catch (error) {
      if (isStillHere()) reportError(error, failureOf(error))
    }
  }

  return {
    strip: ({ id: deviceId, displayName }: Pick<LocalDevice, 'id' | 'displayName'>, on: boolean) =>
      press(
        async () => {
          const { ask, execute } = hub.getState()
          // `ask` is given the wanted state along with the work, and passes that work a `wish`,
          // which has to go on to `execute`.
          const status = await ask([deviceId], { on }, async (wish) => {
            const receipt = await execute({ deviceId }, 'light.power.set', { on }, 'auto', undefined, wish)
            const { status } = receipt
            // A receipt can report a failure without a rejection. Throwing inside the callback
            // lets `ask` see it too, and takes it to the error branch of `press`.
            if (status === 'failed' || status === 'ambiguous') throw receiptFailure(receipt, status)
            return status
          })
          // Accepted isn't done yet, so the user hears that it is pending. Any other status that
          // gets here passes without a toast.
          return status === 'accepted' ? { text: tx('light.cloudPowerPending') } : null
        },
        (error) => silentStrip(error, displayName) ?? { title: displayName, aboutDevice: displayName },
      ),

    group: (group: YardLightGroup, on: boolean) =>
      press(
        async () => {
          // The run starts before the await, directly with the press, and `takesOver` is set
          // because a press may come while an earlier run is under way.
          const run = groups.getState().strip(group, on, { takesOver: true })
          // A run that ends without throwing gets its toast from its result, whatever that is. The
          // error wording below is for a run that throws; what `silentStrips` finds is spread last
          // and so replaces the general message.
          const { key, variant } = groupExecutionFeedback(await run)
          return { text: tx(key), options: { variant } }
        },
        (error) => ({ fallbackMessage: tx('home.groupFailed'), about: group.name, ...silentStrips(error) }),
      ),

    scene: (scene: Pick<CloudScene, 'id' | 'name' | 'yardId'>) =>
      press(
        async () => {
          // As with a group, the toast follows from the items of the finished run, and just a
          // thrown error is reported as a failed start or run.
          const { label, variant } = cloudRunFeedback(await scenes.getState().execute(scene), tx)
          return { text: label, options: { variant } }
        },
        (error) => ({
          fallbackMessage: tx('scenes.sceneRunFailed'),
          about: scene.name,
          ...silentStrips(error),
        }),
      ),
  }
}
