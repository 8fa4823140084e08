/*
 * Checks when a group editor counts as changed, with a table of forms set against the stored
 * group, or against null for a new one.
 */
import { expect, test } from 'vitest'
import { isGroupChanged } from './changed-group'

/**
 * The common starting point: the rows copy it and alter one field.
 */
const stairs = { name: 'Stairs', memberIds: ['one', 'two'] }

test.each([
  { what: 'as it is stored', form: stairs, group: stairs, isChanged: false },
  {
    what: 'a member taken out and in again',
    form: { ...stairs, memberIds: ['two', 'one'] },
    group: stairs,
    isChanged: false,
  },
  {
    what: 'another member',
    form: { ...stairs, memberIds: ['one', 'three'] },
    group: stairs,
    isChanged: true,
  },
  { what: 'another name', form: { ...stairs, name: 'Steps' }, group: stairs, isChanged: true },
  {
    what: 'a new group that nobody touched',
    form: { name: 'New group', memberIds: [] },
    group: null,
    isChanged: false,
  },
  {
    what: 'a new group with a member',
    form: { name: 'New group', memberIds: ['one'] },
    group: null,
    isChanged: true,
  },
])('$what: changed is $isChanged', ({ form, group, isChanged }) => {
  // The second argument is the name that the untouched new group carries in the table, so that row
  // differs in nothing.
  expect(isGroupChanged({ ...form, group }, 'New group')).toBe(isChanged)
})
