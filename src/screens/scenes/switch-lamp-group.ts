import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import { isOutdatedWish } from '../../device-hub'
import { tx } from '../../i18n'
import type { Readable } from '../../state/active-workspace'
import type { ReportError } from '../../state/error-feedback'
import { type GroupExecutionsState, groupExecutionFeedback } from '../../state/executions'
import type { ToastState } from '../../state/toast'

type Surroundings = {
  groups: Readable<Pick<GroupExecutionsState, 'controller'>>
  notify: ToastState['notify']
  reportError: ReportError
}

/** Switches a lamp group of a controller, and says how it went unless something else was asked for since. */
export async function switchLampGroup(
  { groups, notify, reportError }: Surroundings,
  controller: MultiChannelController,
  group: ControllerGroup,
  on: boolean,
) {
  try {
    const { key, variant } = groupExecutionFeedback(await groups.getState().controller(controller, group, on))
    notify(tx(key), { variant })
  } catch (failure) {
    if (!isOutdatedWish(failure)) reportError(failure, { fallbackMessage: tx('home.groupFailed') })
  }
}
