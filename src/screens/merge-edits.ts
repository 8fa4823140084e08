// Two people have changed the same scene, group or schedule: what only one of them touched needs no question.

import { isPlainRecord } from '../domain'

/** What was there first, and the two forms that came of it. */
type Edits<Form> = {
  before: Form
  mine: Form
  theirs: Form
  /** Earlier states of `mine` that may have been stored: what `theirs` has of them is nobody else's change. */
  unanswered?: readonly Form[]
}

export type Choice = 'mine' | 'theirs'

/** Both have changed it, each in another way. What one of them has removed is undefined. */
export type Dispute<Form> = {
  [Field in keyof Form]-?: { field: Field } & Record<Choice, PartOf<Form[Field]> | undefined>
}[keyof Form]

/** Lists are changed item by item, everything else as a whole. */
type PartOf<Value> = Value extends readonly (infer Item)[] ? Item : Value

export type ItemOf<Form> = {
  [Field in keyof Form]-?: Form[Field] extends readonly (infer Item)[] ? Item : never
}[keyof Form]

/**
 * `keyOf` tells the items of a list apart, whatever is changed of them. `choices` answers the disputes, in their order;
 * without an answer one's own change stays.
 */
export function mergeEdits<Form extends object>(
  { before, mine, theirs, unanswered = [] }: Edits<Form>,
  keyOf: (item: ItemOf<Form>) => string,
  choices: readonly Choice[] = [],
): { form: Form; disputes: Dispute<Form>[] } {
  const disputes: ({ field: string } & Record<Choice, unknown>)[] = []

  function merge(field: string, [old, own, other, ...sent]: unknown[]) {
    if ([own, old, ...sent].some((known) => isSame(known, other))) return own
    if (isSame(old, own)) return other
    disputes.push({ field, mine: own, theirs: other })
    return choices[disputes.length - 1] === 'theirs' ? other : own
  }

  function mergeLists(field: string, lists: ItemOf<Form>[][]) {
    const [, own = [], other = []] = lists
    const keys = new Set([...own, ...other].map(keyOf))
    const find = (key: string) => lists.map((items) => items.find((item) => keyOf(item) === key))
    return [...keys].map((key) => merge(field, find(key))).filter((item) => item !== undefined)
  }

  const forms = [before, mine, theirs, ...unanswered]
  const fields = Object.keys({ ...mine, ...theirs }).map((field) => {
    const values = forms.map((form) => (form as Record<string, unknown>)[field])
    return [field, values.every(Array.isArray) ? mergeLists(field, values) : merge(field, values)]
  })
  return { form: Object.fromEntries(fields), disputes: disputes as Dispute<Form>[] }
}

/** Whatever the order of the fields. One that is undefined counts as left out. */
export function isSame(one: unknown, other: unknown): boolean {
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, place) => isSame(item, other[place]))
  }
  if (!isPlainRecord(one) || !isPlainRecord(other)) return one === other
  return Object.keys({ ...one, ...other }).every((field) => isSame(one[field], other[field]))
}
