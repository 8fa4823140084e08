import { failureText } from '../../device-control/core'
import type { TidroCommandOptions } from './command-queue'

/** A question whose answer somebody waits for. Whatever is pressed meanwhile, such as a stop, goes first all the same. */
export const awaited: TidroCommandOptions = { priority: 'awaited', interruptible: true }

/** Whatever the user does goes first and cuts an interruptible question short, which is then asked anew. */
export async function giveWay<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  try {
    return await question()
  } catch (failure) {
    if (failureText(failure) !== 'command_preempted_by_interactive') throw failure
    return giveWay(question)
  }
}
