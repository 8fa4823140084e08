// Groups of strips and of lamps are edited alike.

import { isSame } from './merge-edits'

type GroupForm = { name: string; memberIds: readonly string[] }

/** Whether leaving the editor would lose something. A member is in or out, in whatever order they were chosen. */
export function isGroupChanged(
  { group, ...form }: GroupForm & { group: GroupForm | null },
  /** What a new group is called until somebody names it. */
  newName: string,
): boolean {
  const before = group ?? { name: newName, memberIds: [] }
  return form.name !== before.name || !isSame([...form.memberIds].sort(), [...before.memberIds].sort())
}
