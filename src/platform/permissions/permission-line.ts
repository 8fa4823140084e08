// React Native on Android hears only the last of the questions that are open at the same time: whoever put an earlier
// one would wait for good. So all who ask for a permission, of whatever kind, wait in one line.

import { whileSystemAsks } from '../app-state'
import { createQueue } from '../queue'

export function createPermissionLine() {
  const inTurn = createQueue()
  const open = new Map<string, Promise<unknown>>()

  /** Whoever asks for the same meanwhile gets the same answer. */
  return function askForPermission<Answer>(what: string, ask: () => Promise<Answer>): Promise<Answer> {
    const asked = open.get(what) as Promise<Answer> | undefined
    if (asked) return asked
    const answer = inTurn(() => whileSystemAsks(ask)).finally(() => open.delete(what))
    open.set(what, answer)
    return answer
  }
}

export const askForPermission = createPermissionLine()
