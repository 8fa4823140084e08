/*
 * Checks the order of the home tiles: how groups and scenes share the first page, and how
 * remembered tiles hold their places while the real ones are being read.
 */
import { expect, test } from 'vitest'
import {
  type HomeShortcut,
  rememberedTile,
  selectHomeShortcuts,
  tilesInOrder,
  unreadTiles,
} from './home-shortcuts'

test.each([
  { names: 'G1 S1 G2 S2 G3 S3', order: 'G1 G2 S1 S2 G3 S3' },
  { names: 'S1 S2 S3 S4 G1 S5', order: 'G1 S1 S2 S3 S4 S5' },
  { names: 'G1 G2 G3', order: 'G1 G2 G3' },
])('tiles $names stand as $order', ({ names, order }) => {
  // A name with S makes a scene, the others a group. In the first row G1 G2 S1 S2 lead, and G3 S3
  // follow as they stood.
  const shortcuts = names
    .split(' ')
    .map((name) => ({ name, kind: name.startsWith('S') ? ('scene' as const) : ('app-group' as const) }))
  expect(
    selectHomeShortcuts(shortcuts)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(order)
})

test('a tile keeps its place until it is read, unless others of its kind came without it', () => {
  const scene = (id: string) => ({ kind: 'scene', id, scene: { name: id, icon: '☀' } }) as HomeShortcut
  // The groups share the id "path", so it takes the controllerId to tell their keys apart.
  const group = (controllerId: string) =>
    ({ kind: 'controller-group', id: 'path', controllerId, group: { name: controllerId } }) as HomeShortcut
  const remembered = [group('shed'), scene('party'), group('gate'), scene('gone')].map(rememberedTile)
  const order = [...remembered.map(({ key }) => key), rememberedTile(scene('new')).key]
  const namesAfter = (...read: HomeShortcut[]) =>
    tilesInOrder(order, read, unreadTiles(remembered, read)).map((tile) =>
      tile.shortcut ? tile.shortcut.id : `(${tile.remembered.name})`,
    )

  expect(namesAfter()).toEqual(['(shed)', '(party)', '(gate)', '(gone)'])
  // Scenes were read without "gone", so it loses its place, while both groups still wait.
  expect(namesAfter(scene('new'), scene('party'))).toEqual(['(shed)', 'party', '(gate)', 'new'])
  // Each controller is read by itself: the gate's group says nothing about the shed's.
  expect(namesAfter(group('gate'))).toEqual(['(shed)', '(party)', 'path', '(gone)'])
})
