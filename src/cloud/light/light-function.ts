import type { PlainRecord } from '../../domain'
import type { CheckedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'

/** What goes with every call about one strip; the device id is the cloud's. */
export type StripRequest = { yardId: string; deviceId: string; requestId: string }

/** One edge function of the lights. A bad answer ends the call with an error that has no code. */
export function lightFunction(name: string, invoke: EdgeInvoker): CheckedCall {
  return async <Result>(body: PlainRecord, read: (answer: unknown) => Result) => {
    const answer = await invoke(body)
    try {
      return read(answer)
    } catch (cause) {
      throw invalidLightResponse(name, cause)
    }
  }
}

export const invalidLightResponse = (name: string, cause?: unknown) =>
  new Error(`${name} returned an invalid response`, { cause })
