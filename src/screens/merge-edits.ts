// Two people have changed the same scene, group or schedule: what only one of them touched needs no question.

import { isPlainRecord } from '../domain'

/** What was there first, and the two forms that came of it. */
type Edits<Form> = { before: Form; mine: Form; theirs: Form }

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
  { before, mine, theirs }: Edits<Form>,
  keyOf: (item: ItemOf<Form>) => string,
  choices: readonly Choice[] = [],
): { form: Form; disputes: Dispute<Form>[] } {
  const disputes: ({ field: string } & Record<Choice, unknown>)[] = []

  function merge(field: string, old: unknown, own: unknown, other: unknown) {
    if (isSame(own, other) || isSame(old, other)) return own
    if (isSame(old, own)) return other
    disputes.push({ field, mine: own, theirs: other })
    return choices[disputes.length - 1] === 'theirs' ? other : own
  }

  function mergeLists(field: string, old: ItemOf<Form>[], own: ItemOf<Form>[], other: ItemOf<Form>[]) {
    const find = (items: ItemOf<Form>[], key: string) => items.find((item) => keyOf(item) === key)
    const keys = new Set([...own, ...other].map(keyOf))
    return [...keys]
      .map((key) => merge(field, find(old, key), find(own, key), find(other, key)))
      .filter((item) => item !== undefined)
  }

  const valueIn = (form: object, field: string) => (form as Record<string, unknown>)[field]
  const fields = Object.keys({ ...mine, ...theirs }).map((field) => {
    const [old, own, other] = [before, mine, theirs].map((form) => valueIn(form, field))
    const areLists = Array.isArray(old) && Array.isArray(own) && Array.isArray(other)
    return [field, areLists ? mergeLists(field, old, own, other) : merge(field, old, own, other)]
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
