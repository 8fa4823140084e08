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
import type { KeepWatch } from '../still-here'

type Teller = { notify: ToastState['notify']; reportError: ReportError; keepWatch: KeepWatch }

type Surroundings = Teller & { groups: Readable<Pick<GroupExecutionsState, 'controller'>> }

/** Switches a lamp group of a controller, and says how it went. */
export const switchLampGroup = (
  { groups, ...teller }: Surroundings,
  controller: MultiChannelController,
  group: ControllerGroup,
  on: boolean,
) => tellOfRun(teller, groups.getState().controller(controller, group, on))

/** Says nothing once something else was asked for, or another garden is open. */
export async function tellOfRun({ notify, reportError, keepWatch }: Teller, run: Promise<GroupRunResult>) {
  const isStillHere = keepWatch()
  try {
    const { key, variant } = groupExecutionFeedback(await run)
    if (isStillHere()) notify(tx(key), { variant })
  } catch (failure) {
    if (isStillHere()) reportError(failure, { fallbackMessage: tx('home.groupFailed') })
  }
}
