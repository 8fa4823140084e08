import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { LightControlState } from '../../cloud'
import { createOneFirst } from '../../platform/ask-again'
import { useDevicesStore } from '../../state/devices'
import { useAskAgain } from '../ask-again'

type States = Readonly<Record<string, { state: LightControlState | null; isMissing: boolean }>>

/**
 * What the cloud says that each strip can do, in their order; null for one that could never be read. Whatever `news` is,
 * when it changes they are read again, and those that were known stay until their strip has answered.
 */
export function useControlStates(stripIds: readonly string[], news?: unknown) {
  const hub = useDevicesStore()
  const key = JSON.stringify(stripIds)
  const [attempt, setAttempt] = useState(0)
  /** By strip. */
  const [known, setKnown] = useState<States>({})
  /** By strip, the newest question: only that one's answer counts. */
  const questions = useRef(new Map<string, symbol>())

  /** Tells whether all were answered. */
  async function readStates(ids: readonly string[]): Promise<boolean> {
    const question = Symbol('question')
    for (const id of ids) questions.current.set(id, question)
    const { getLightCloudControlState } = hub.getState()
    const answers = await Promise.all(
      ids.map(async (id) => [id, await getLightCloudControlState(id).catch(() => null)] as const),
    )
    const current = answers.filter(([id]) => questions.current.get(id) === question)
    setKnown((before) => ({
      ...before,
      ...Object.fromEntries(
        current.map(([id, state]) => [
          id,
          { state: state ?? before[id]?.state ?? null, isMissing: state === null },
        ]),
      ),
    }))
    return answers.every(([, state]) => state !== null)
  }
  const readAll = useEffectEvent(() => void readStates(stripIds))

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads them anew, and so do news
  useEffect(() => readAll(), [key, attempt, news])

  const missingIds = stripIds.filter((id) => known[id]?.isMissing)
  const [askOneFirst] = useState(createOneFirst)
  useAskAgain(missingIds.length > 0, () => askOneFirst(missingIds, readStates))
  return {
    /** Null while they are being read. */
    states: stripIds.every((id) => id in known) ? stripIds.map((id) => known[id]?.state ?? null) : null,
    /** Those that are known stay until then. */
    readAgain: () => setAttempt((last) => last + 1),
    retry() {
      setKnown({})
      setAttempt(attempt + 1)
    },
  }
}
