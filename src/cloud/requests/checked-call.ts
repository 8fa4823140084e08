import type { PlainRecord } from '../../domain'
import { readAnswer } from './answer'
import type { EdgeInvoker } from './edge'

/** Sends the body and gives what `read` makes of the answer. */
export type CheckedCall = <Result>(body: PlainRecord, read: (answer: unknown) => Result) => Promise<Result>

/** For a family whose answers all fail with the same text. */
export function checkedCall(invoke: EdgeInvoker, invalidText: string): CheckedCall {
  return async (body, read) => {
    const answer = await invoke(body)
    return readAnswer(invalidText, () => read(answer))
  }
}
