import { isGone } from '../requests/refusals'
import { createRequestId } from '../requests/request-id'

type WithArea = { areaId: string | null; requestId: string }

/** An area that somebody else has just deleted is none, as it would be had they deleted it a moment later. */
export async function sendWithArea<Request extends WithArea, Answer>(
  request: Request,
  send: (request: Request) => Promise<Answer>,
): Promise<Answer> {
  try {
    return await send(request)
  } catch (failure) {
    if (request.areaId === null || !isGone(failure)) throw failure
    // Where it's the device that is gone, this fails the same way.
    return send({ ...request, areaId: null, requestId: createRequestId() })
  }
}
