// What a controller has and does may change without a word: another phone, its keypad, its clock. So each visit asks for it
// anew, in the background, and goes on asking until it is told.

import { giveWay } from '../../../../irrigation'
import { createAsking } from '../../../../platform/ask-again'

export function createNews(questions: readonly (() => Promise<unknown>)[]) {
  let visits = 0
  const asking = createAsking(async () => {
    const visit = visits
    await ask(visit)
    if (visit === visits) stop()
  })

  async function ask(visit: number) {
    for (const question of questions) {
      if (visit === visits) await giveWay(question)
    }
  }

  function stop() {
    visits++
    asking.end()
  }

  /** For what the controller didn't answer a moment ago. */
  function readAgain() {
    stop()
    asking.begin()
  }

  async function read() {
    stop()
    const visit = visits
    await ask(visit).catch(() => visit === visits && readAgain())
  }

  return { read, readAgain, stop }
}
