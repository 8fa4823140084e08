/** One line for a figure, with the goal beside it. */
export function tellGoal(what: string, measured: string, { goal, isMet }: { goal: string; isMet: boolean }) {
  console.log(`  ${what}: ${measured} (goal: ${goal}${isMet ? ', met' : ', NOT MET'})`)
}

/** The value below which this share of the sorted ones lies. */
export const quantile = (sorted: readonly number[], share: number) =>
  sorted[Math.floor(sorted.length * share)] ?? Number.NaN

export function tellTaps(delaysMs: readonly number[]) {
  const half = quantile(delaysMs, 0.5)
  const goal = { goal: 'at most 1 ms', isMet: half <= 1 }
  tellGoal('half of the taps reach the radio within', `${half.toFixed(2)} ms`, goal)
  console.log(`  95 % within ${quantile(delaysMs, 0.95).toFixed(2)} ms`)
}
