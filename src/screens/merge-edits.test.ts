/*
 * Tries out how `mergeEdits` joins two people's changes to the same form. In the table nobody has
 * to be asked: each row lays its few fields over `before` and expects an empty list of disputes.
 * The last test lets both change the same name and the same light, then merges again with
 * different answers.
 */
import { expect, test } from 'vitest'
import { mergeEdits } from './merge-edits'

type Light = { id: string; on: boolean }
type Scene = { name: string; repeat?: { days: number[]; from?: string }; lights: Light[] }

const on = (id: string) => ({ id, on: true })
/**
 * The fields stand in another order than in `on`, so the row that compares this with `{ id, on }`
 * passes only if their order doesn't count.
 */
const off = (id: string) => ({ on: false, id })
const before: Scene = { name: 'Evening', repeat: { days: [1, 2] }, lights: [on('patio'), on('fence')] }

test.each<{ what: string; mine: Partial<Scene>; theirs: Partial<Scene>; merged: Partial<Scene> }>([
  { what: 'nothing', mine: {}, theirs: {}, merged: {} },
  {
    what: 'different fields',
    mine: { name: 'Night' },
    theirs: { repeat: { days: [3] } },
    merged: { name: 'Night', repeat: { days: [3] } },
  },
  {
    what: 'the same to the same',
    mine: { name: 'Night', lights: [off('patio')] },
    theirs: { name: 'Night', lights: [{ id: 'patio', on: false }] },
    merged: { name: 'Night', lights: [off('patio')] },
  },
  {
    what: 'a light each',
    mine: { lights: [on('patio'), on('fence'), on('pond')] },
    theirs: { lights: [on('patio'), on('fence'), on('shed')] },
    merged: { lights: [on('patio'), on('fence'), on('pond'), on('shed')] },
  },
  {
    what: 'one light away, another one off',
    mine: { lights: [on('fence')] },
    theirs: { lights: [on('patio'), off('fence')] },
    merged: { lights: [off('fence')] },
  },
  {
    what: 'a field that is left out',
    mine: {},
    theirs: { repeat: undefined },
    merged: { repeat: undefined },
  },
])('two people change $what, and nobody is asked', ({ mine, theirs, merged }) => {
  const edits = { before, mine: { ...before, ...mine }, theirs: { ...before, ...theirs } }
  expect(mergeEdits(edits, ({ id }) => id)).toEqual({ form: { ...before, ...merged }, disputes: [] })
})

test('what both have changed is theirs to decide', () => {
  // Patio is changed by one side only, so it stays off, and pond is new on one side, so it is
  // added. Fence is removed here and switched off there, which makes it a dispute.
  const edits = {
    before,
    mine: { ...before, name: 'Night', lights: [off('patio')] },
    theirs: { ...before, name: 'Dusk', lights: [on('patio'), off('fence'), on('pond')] },
  }
  const merge = (...choices: ('mine' | 'theirs')[]) => mergeEdits(edits, ({ id }) => id, choices)
  // Without answers one's own change stands, so fence remains removed. Its dispute holds undefined
  // for the side that removed it.
  expect(merge()).toEqual({
    form: { ...before, name: 'Night', lights: [off('patio'), on('pond')] },
    disputes: [
      { field: 'name', mine: 'Night', theirs: 'Dusk' },
      { field: 'lights', mine: undefined, theirs: off('fence') },
    ],
  })
  // Answers go by position: the first is for the name, the second for fence. Fence returns between
  // patio and pond, because one's own items come first and the others follow in their own order.
  expect(merge('mine', 'theirs').form).toMatchObject({
    name: 'Night',
    lights: [off('patio'), off('fence'), on('pond')],
  })
  expect(merge('theirs', 'mine').form).toMatchObject({ name: 'Dusk', lights: [off('patio'), on('pond')] })
})
