/** One line for a figure, with the goal beside it. */
export function tellGoal(what: string, measured: string, { goal, isMet }: { goal: string; isMet: boolean }) {
  console.log(`  ${what}: ${measured} (goal: ${goal}${isMet ? ', met' : ', NOT MET'})`)
}

/** The value below which this share of the sorted ones lies. */
export const quantile = (sorted: readonly number[], share: number) =>
  sorted[Math.floor(sorted.length * share)] ?? Number.NaN

export const median = (values: readonly number[]) =>
  quantile(
    values.toSorted((one, other) => one - other),
    0.5,
  )

/** By this thread alone, however busy the machine is. */
export function workedMs() {
  const { user, system } = process.threadCpuUsage()
  return (user + system) / 1000
}
