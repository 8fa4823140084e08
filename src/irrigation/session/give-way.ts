import { failureText } from '../../device-control/core'

/** Whatever the user does goes first and cuts a question in the background short, which is then asked anew. */
export async function giveWay<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  try {
    return await question()
  } catch (failure) {
    if (failureText(failure) !== 'command_preempted_by_interactive') throw failure
    return giveWay(question)
  }
}
