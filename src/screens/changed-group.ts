// Groups of strips and of lamps are edited alike.

import { isSame } from './merge-edits'

type GroupForm = { name: string; memberIds: readonly string[] }

/** A member is in or out, in whatever order they were chosen. */
export const groupContentOf = ({ name, memberIds }: GroupForm) => ({
  name,
  memberIds: [...memberIds].sort(),
})

/** Whether leaving the editor would lose something. */
export function isGroupChanged(
  { group, ...form }: GroupForm & { group: GroupForm | null },
  /** What a new group is called until somebody names it. */
  newName: string,
): boolean {
  const before = group ?? { name: newName, memberIds: [] }
  return !isSame(groupContentOf(form), groupContentOf(before))
}
