/*
 * Feeds pairs of controller lists and single operations to the rules for the lagging device list,
 * and compares what they answer. Small helpers build the input: one controller holds all
 * operations of a row, and operations with the same number are the same command before and after
 * its end. The rules are plain functions, so the tests share no state and may run in any order.
 */
import { expect, test } from 'vitest'
import type { MultiChannelController } from '../../cloud-control'
import {
  controllerId,
  controllerView,
  group,
  id,
  lamp,
  operation,
  output,
  unfinished,
} from '../../cloud-control/controller/controller.fixture'
import type { ControllerOperation } from '../../domain'
import {
  controllerIdsNeedingInventoryRefresh,
  controllerMutationIsPending,
  controllerOutputsAfterInventoryRefresh,
  controllerOutputWriteIsBlocked,
  controllerReceiptNeedsImmediateInventoryRefresh,
  controllerStatusNeedsInventoryRefresh,
} from './inventory-refresh'

/**
 * `open` and `done` give the same id for the same number. Only so can a command in the first list
 * be found again in the second.
 */
const open = (number: number) => unfinished({ operationId: id(number) })
const done = (number: number) => operation({ operationId: id(number) })
const listOf = (...operations: ControllerOperation[]) => [controllerView({ operations })]
/**
 * Has to be spelled like the key that the rules look up for an operation, or the rows about
 * given-up commands would fail.
 */
const timedOut = (number: number) => new Set([`operation:${id(number)}`])

// In the third row command 1 has ended, and 2 is still open but its key is in the set, so it holds
// nobody up. In the fourth the key of 1 itself is in the set: that only stops the waiting, and its
// late end still counts as news.
test.each<[string, before: ControllerOperation[], read: ControllerOperation[], Set<string>?]>([
  ['the last one ended', [open(1), done(2)], [done(1), done(2)]],
  ['both ended at once', [open(1), open(2)], [done(1), done(2)]],
  ['one ended, the other is given up', [open(1), open(2)], [done(1), open(2)], timedOut(2)],
  ['one that was given up has ended', [open(1)], [done(1)], timedOut(1)],
])('a fresh device list is needed: %s', (_, before, read, keys) => {
  expect(controllerIdsNeedingInventoryRefresh(listOf(...before), listOf(...read), keys)).toEqual([
    controllerId,
  ])
})

// The first row differs from the given-up one above only in the missing key: 2 is still awaited,
// so its end will bring the refresh. In the last row the command was carried out, but its
// confirmation is pending, which still counts as open.
test.each<[string, before: ControllerOperation[], read: ControllerOperation[]]>([
  ['another one is under way', [open(1), open(2)], [done(1), open(2)]],
  ['nothing has changed', [done(1)], [done(1)]],
  ['it was a lamp', [unfinished({ target: lamp })], [operation({ target: lamp })]],
  ['it has only been carried out', [open(1)], [operation({ ...done(1), confirmationStatus: 'pending' })]],
])('no fresh device list is needed: %s', (_, before, read) => {
  expect(controllerStatusNeedsInventoryRefresh(listOf(...before), listOf(...read))).toBe(false)
})

test('only outputs whose command ended with its answer are looked after at once', () => {
  expect(controllerReceiptNeedsImmediateInventoryRefresh([done(1), done(2)])).toBe(true)
  expect(controllerReceiptNeedsImmediateInventoryRefresh([done(1), open(2)])).toBe(false)
  expect(controllerReceiptNeedsImmediateInventoryRefresh([operation({ target: lamp })])).toBe(false)
  // `every` is true for an empty list, so it takes the check of the length to get false here.
  expect(controllerReceiptNeedsImmediateInventoryRefresh([])).toBe(false)
})

test('outputs follow the device list unless a command to them is awaited', () => {
  const [first] = listOf()
  // `map` makes a new array, so comparing by identity below tells which of the two controllers the
  // outputs were taken from.
  const outputs = (first?.outputs ?? []).map((shown) => ({ ...shown, on: true }))
  const inventory = { ...first, outputs } as MultiChannelController
  const follows = (operations: ControllerOperation[], isWaiting?: boolean, keys?: Set<string>) =>
    controllerOutputsAfterInventoryRefresh(controllerView({ operations }), inventory, isWaiting, keys) ===
    outputs

  expect(follows([done(1), unfinished({ target: lamp })])).toBe(true)
  expect(follows([open(1)])).toBe(false)
  expect(follows([open(1)], false, timedOut(1))).toBe(true)
  // No command is awaited here. The flag alone keeps the current outputs.
  expect(follows([done(1)], true)).toBe(false)
})

test.each<[expected: boolean, ControllerOperation['target'], target: string]>([
  [true, output('1'), 'master'],
  [true, output('1'), 'output:1'],
  [false, output('1'), 'output:2'],
  [false, lamp, 'master'],
  [true, lamp, `child:${lamp.childDeviceId}`],
  [true, group, `group:${group.groupId}`],
  [false, group, `group:${id(99)}`],
  [false, group, 'groups'],
])('pending: %s for a command to %j, asked about "%s"', (expected, commanded, target) => {
  const operations = [unfinished({ operationId: id(1), target: commanded })]
  expect(controllerMutationIsPending(operations, target, new Set())).toBe(expected)
  // The same question once the command is given up: nothing is pending, whatever the target.
  expect(controllerMutationIsPending(operations, target, timedOut(1))).toBe(false)
})

// The first row has only things that don't lock: a write to a lamp of this controller, a write and
// a wait of another controller, and an ended command. Each further row has just one reason, which
// has to be enough by itself.
test.each<[expected: boolean, writes: string[], waiting: string[], operations: ControllerOperation[]]>([
  [false, [`${controllerId}:child:x`, `${id(9)}:master`], [id(9)], [done(1)]],
  [true, [`${controllerId}:output:3`], [], []],
  [true, [`${controllerId}:master`], [], []],
  [true, [], [controllerId], []],
  [true, [], [], [open(1)]],
])('outputs are locked: %s with writes %j, lists awaited for %j', (expected, writes, waiting, operations) => {
  const isBlocked = controllerOutputWriteIsBlocked(
    { operations },
    controllerId,
    new Set(writes),
    new Set(waiting),
    new Set(),
  )
  expect(isBlocked).toBe(expected)
})
