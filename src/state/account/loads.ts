// Loads overlap: the user pulls to refresh while the start still reads. Only some of their answers are still wanted.

export type Load = {
  /** False once the account or the yard has changed since, or a later load has brought newer data. */
  counts(): boolean
  /** This load's data is on screen: what older ones still bring would be a step back. */
  outdateOlder(): void
  end(): void
}

export function createLoads() {
  const running = new Set<number>()
  let last = 0
  let outdated = 0

  return {
    begin(): Load {
      const number = ++last
      running.add(number)
      return {
        counts: () => number > outdated,
        outdateOlder: () => {
          outdated = number - 1
        },
        end: () => void running.delete(number),
      }
    },
    outdateAll() {
      outdated = last
    },
    isAnyAwaited: () => [...running].some((number) => number > outdated),
  }
}
