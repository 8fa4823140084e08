/*
 * Turns the promise of a group run into one message to the user. switchLampGroup starts the run
 * and brings words that know the controller; tellOfRun waits for the end, picks the words for
 * success or failure, and speaks only if its watch still holds.
 */
import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import { tx } from '../../i18n'
import type { Readable } from '../../state/active-workspace'
import { type ControllersState, leftOutLamps, pressFeedback } from '../../state/controllers'
import type { ErrorFeedbackOptions, ReportError } from '../../state/error-feedback'
import {
  type GroupExecutionsState,
  type GroupRunResult,
  groupExecutionFeedback,
} from '../../state/executions'
import type { ToastState, ToastVariant } from '../../state/toast'
import type { KeepWatch } from '../still-here'

type Teller = { notify: ToastState['notify']; reportError: ReportError; keepWatch: KeepWatch }

type Surroundings = Teller & {
  groups: Readable<Pick<GroupExecutionsState, 'controller'>>
  controllers: Readable<Pick<ControllersState, 'find'>>
}

/** What is said of a run that has ended, and of one that never began. */
type RunWords = {
  end(result: GroupRunResult): { text: string; variant: ToastVariant }
  failure(failure: unknown): ErrorFeedbackOptions
}

/** Switches a lamp group of a controller, and says how it went. */
export function switchLampGroup(
  { groups, controllers, ...teller }: Surroundings,
  controller: MultiChannelController,
  group: ControllerGroup,
  on: boolean,
) {
  // Looked up at each call, since the controller passed in dates from the press and may have
  // changed while the run was going on.
  const now = () => controllers.getState().find(controller.id)
  const failure = (error: unknown) => ({
    ...pressFeedback(now(), `group:${group.id}`, error),
    // It may be gone by now.
    about: group.name,
  })
  return tellOfRun(teller, groups.getState().controller(controller, group, on), {
    end(result) {
      const usual = usualWords.end(result)
      // A run can end without success and without throwing. It keeps its usual variant but borrows
      // the more exact text for a failed press, if there is one.
      if (usual.variant !== 'success') return { ...usual, text: failure(null).fallbackMessage ?? usual.text }
      // A success that left lamps out is told as a warning that says so.
      const leftOut = leftOutLamps(now(), group)
      return leftOut ? { text: leftOut, variant: 'warning' } : usual
    },
    failure,
  })
}

/** Says nothing once something else was asked for, or another garden is open. */
export async function tellOfRun(
  { notify, reportError, keepWatch }: Teller,
  run: Promise<GroupRunResult>,
  words: RunWords = usualWords,
) {
  // Taken before the await; after it, the watch would begin in whatever garden is open by then and
  // notice no change.
  const isStillHere = keepWatch()
  try {
    // Choosing the words happens inside the try, so an error thrown there is also reported as a
    // failure of the run.
    const { text, variant } = words.end(await run)
    if (isStillHere()) notify(text, { variant })
  } catch (failure) {
    if (isStillHere()) reportError(failure, words.failure(failure))
  }
}

/**
 * The words for callers that pass none, and the starting point for those of switchLampGroup.
 */
const usualWords: RunWords = {
  end(result) {
    const { key, variant } = groupExecutionFeedback(result)
    return { text: tx(key), variant }
  },
  failure: () => ({ fallbackMessage: tx('home.groupFailed') }),
}
