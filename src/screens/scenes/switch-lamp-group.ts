import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import { tx } from '../../i18n'
import type { Readable } from '../../state/active-workspace'
import type { ReportError } from '../../state/error-feedback'
import {
  type GroupExecutionsState,
  type GroupRunResult,
  groupExecutionFeedback,
} from '../../state/executions'
import type { ToastState } from '../../state/toast'

type Teller = { notify: ToastState['notify']; reportError: ReportError }

type Surroundings = Teller & { groups: Readable<Pick<GroupExecutionsState, 'controller'>> }

/** Switches a lamp group of a controller, and says how it went. */
export const switchLampGroup = (
  { groups, ...teller }: Surroundings,
  controller: MultiChannelController,
  group: ControllerGroup,
  on: boolean,
) => tellOfRun(teller, groups.getState().controller(controller, group, on))

/** Says nothing once something else was asked for. */
export async function tellOfRun({ notify, reportError }: Teller, run: Promise<GroupRunResult>) {
  try {
    const { key, variant } = groupExecutionFeedback(await run)
    notify(tx(key), { variant })
  } catch (failure) {
    reportError(failure, { fallbackMessage: tx('home.groupFailed') })
  }
}
