import { beginPatience } from '../../../platform/clock'

/**
 * Tells each lamp of a group by itself, and gives their answers. A bad network loses one of many requests now and then, which is
 * sent again for as long as any other is answered, and the press is fresh.
 */
export async function tellEach<Lamp, Answer>(
  lamps: readonly Lamp[],
  tell: (lamp: Lamp) => Promise<Answer>,
  isLost: (answer: Answer) => boolean,
): Promise<Answer[]> {
  const answers = new Map<Lamp, Answer>()
  const isFresh = beginPatience()
  let open = lamps
  while (open.length > 0) {
    const told = await Promise.all(open.map(async (lamp) => ({ lamp, answer: await tell(lamp) })))
    for (const { lamp, answer } of told) answers.set(lamp, answer)
    const lost = told.filter(({ answer }) => isLost(answer)).map(({ lamp }) => lamp)
    open = isFresh() && lost.length < open.length ? lost : []
  }
  return [...answers.values()]
}
