// Which lights belong to a group, in the order in which they were chosen.

export const withToggled = (memberIds: readonly string[], id: string): string[] =>
  memberIds.includes(id) ? memberIds.filter((memberId) => memberId !== id) : [...memberIds, id]

type Candidate = { id: string; isUnfit?: boolean }

export function areAllChosen(memberIds: readonly string[], shown: readonly Candidate[]): boolean {
  const fitting = shown.filter(({ isUnfit }) => !isUnfit)
  return fitting.length > 0 && fitting.every(({ id }) => memberIds.includes(id))
}

/** Chooses all that are shown and fit, or none of them when all are chosen. Others stay as they are. */
export function withAllToggled(memberIds: readonly string[], shown: readonly Candidate[]): string[] {
  const ids = shown.filter(({ isUnfit }) => !isUnfit).map(({ id }) => id)
  return areAllChosen(memberIds, shown)
    ? memberIds.filter((id) => !ids.includes(id))
    : [...new Set([...memberIds, ...ids])]
}
