/*
 * Runs the request parsers of the controller domain against plain objects. A few valid requests
 * serve as bases, and the tables spread them with small changes, so a row shows which key or value
 * decides the outcome. Accepted requests must come back equal to what went in, and refused ones
 * must throw the shared contract error. The last test covers the input that is accepted but
 * changed on the way, by trimming and sorting. A change to a base therefore affects rows in both
 * tables.
 */
import { expect, test } from 'vitest'
import {
  parseControllerCommandRequest,
  parseControllerControlRequest,
  parseControllerMasterRequest,
} from './command-request'
import { ControllerContractError } from './fields'
import { parseControllerGroupRequest } from './group-request'
import { parseControllerImportRequest } from './import-request'
import { parseControllerLightingRequest } from './lighting-request'
import { parseControllerQueryRequest } from './query-request'

/**
 * Builds a well-formed UUID from one character, as in 11111111-0000-4000-8000-000000000000. Only
 * the first group differs, so ids sort by that character.
 */
const id = (digit: string) => `${digit.repeat(8)}-0000-4000-8000-000000000000`
/**
 * Spread into the requests that name a controller. The queries take the yard and request ids one
 * by one instead, since their parser refuses keys that an action doesn't know.
 */
const ids = { yardId: id('1'), controllerId: id('2'), requestId: id('3') }
const power = { kind: 'power', on: true }
const color = { kind: 'color', hue: 10, saturation: 20 }
const child = { kind: 'child', childDeviceId: id('4') }
/**
 * Carries no revision. A control request for a group needs an expectedRevision of at least 1 added
 * to it, while last-lighting refuses the same key.
 */
const group = { kind: 'group', groupId: id('5') }
const settings = { mode: 'cct', brightness: 10, speed: 0, kelvin: 3000 }

const control = { ...ids, target: { kind: 'output', outputId: '1' }, action: power }
/**
 * Accepted by the control parser itself but refused as the input of a control command, where
 * switching all outputs has its own master operation.
 */
const allOutputs = { ...control, target: { kind: 'controller-outputs' } }
/**
 * Complete for a child lamp. With a group as target it also needs groupRevision, which in turn is
 * refused for a child.
 */
const lighting = { operation: 'lighting-preview', ...ids, target: child, settings }
/**
 * Incomplete on purpose: list needs a cursor, even if it is null. The refusal table uses this
 * object as it is, and the accepted rows add the missing key.
 */
const query = { action: 'list', yardId: ids.yardId, requestId: ids.requestId }
/**
 * The controllerId must be null for bind and an id for importChild. Each table swaps one of the
 * two to cover both sides of that rule.
 */
const bind = {
  action: 'bind',
  yardId: ids.yardId,
  requestId: ids.requestId,
  thingId: 'thing-1',
  name: 'Pool',
  areaId: null,
  controllerId: null,
}
/**
 * Two members are the fewest that a group may have. They stand in sorted order already, otherwise
 * the parsed group would differ from this one.
 */
const lampGroup = { id: id('6'), name: 'Trees', kind: 'tw-light', memberIds: [id('7'), id('8')] }
const save = { operation: 'save', ...ids, expectedRevision: 0, group: lampGroup }
/**
 * An empty membership list is valid here, unlike the member list of a saved group. A repeated id
 * is refused.
 */
const sync = {
  operation: 'sync',
  ...ids,
  expectedRevision: 0,
  replaceExistingMemberships: false,
  membershipDeviceIds: [],
}
/**
 * The hash has exactly 32 characters in lower case. One character fewer or the same text in upper
 * case is refused.
 */
const resync = {
  operation: 'resync',
  ...ids,
  expectedRevision: 1,
  groupId: id('6'),
  expectedTargetHash: 'a'.repeat(32),
}

// Each row holds a parser and a request that it must take. The values are in their final form,
// with trimmed names and sorted ids, because the test compares the result with the input. Revision
// 0 is valid for the groupRevision of a preview and for the expectedRevision of a save, though not
// for a group target of a control request.
test.each([
  [parseControllerControlRequest, control],
  [parseControllerControlRequest, allOutputs],
  [parseControllerControlRequest, { ...control, target: child, action: color }],
  [parseControllerControlRequest, { ...control, target: { ...group, expectedRevision: 1 }, action: color }],
  [parseControllerMasterRequest, { ...ids, on: false }],
  [parseControllerCommandRequest, { operation: 'control', input: control }],
  [parseControllerCommandRequest, { operation: 'master', input: { ...ids, on: false } }],
  [parseControllerCommandRequest, { operation: 'last-lighting', ...ids, target: group }],
  [parseControllerCommandRequest, { operation: 'status', ...ids, operationId: id('9') }],
  [parseControllerCommandRequest, { operation: 'close-observation', ...ids, operationId: id('9') }],
  [parseControllerCommandRequest, { operation: 'recent', ...ids }],
  [parseControllerLightingRequest, { operation: 'lighting-read', ...ids, target: group }],
  [parseControllerLightingRequest, lighting],
  [parseControllerLightingRequest, { ...lighting, target: group, groupRevision: 0 }],
  [parseControllerLightingRequest, { ...lighting, operation: 'lighting-save', expectedRevision: 0 }],
  [parseControllerQueryRequest, { ...query, cursor: null }],
  [parseControllerQueryRequest, { ...query, cursor: id('9') }],
  [parseControllerQueryRequest, { ...query, action: 'lookup', thingId: 'thing-1' }],
  [parseControllerQueryRequest, { ...query, action: 'discover', controllerId: id('2') }],
  [parseControllerImportRequest, bind],
  [parseControllerImportRequest, { ...bind, action: 'importChild', controllerId: id('2'), areaId: id('9') }],
  [parseControllerGroupRequest, { operation: 'list', ...ids }],
  [parseControllerGroupRequest, resync],
  [parseControllerGroupRequest, sync],
  [parseControllerGroupRequest, { operation: 'remove', ...ids, expectedRevision: 3, groupId: id('6') }],
  [parseControllerGroupRequest, save],
])('%o accepts %o', (parse, request) => {
  expect(parse(request)).toEqual(request)
})

// Most rows differ from an accepted request in one respect: a missing key, a key of another
// operation or a value just past a limit. The expectedRevision, for instance, belongs to
// lighting-save, so a preview with it and a save without it both fail.
test.each([
  [parseControllerControlRequest, { ...control, action: { kind: 'brightness', percent: 5 } }],
  [parseControllerControlRequest, { ...control, target: { kind: 'output', outputId: '4' } }],
  [parseControllerControlRequest, { ...control, target: { kind: 'output', outputId: 1 } }],
  [parseControllerControlRequest, { ...control, target: { ...group, expectedRevision: 0 } }],
  [parseControllerCommandRequest, { operation: 'control', input: allOutputs }],
  [parseControllerCommandRequest, { operation: 'status', ...ids }],
  [parseControllerCommandRequest, { operation: 'recent', ...ids, operationId: id('9') }],
  [
    parseControllerCommandRequest,
    { operation: 'last-lighting', ...ids, target: { ...group, expectedRevision: 1 } },
  ],
  [parseControllerLightingRequest, { ...lighting, groupRevision: 1 }],
  [parseControllerLightingRequest, { ...lighting, target: group }],
  [parseControllerLightingRequest, { ...lighting, expectedRevision: 1 }],
  [parseControllerLightingRequest, { ...lighting, operation: 'lighting-save' }],
  [parseControllerLightingRequest, { ...lighting, operation: 'lighting-read' }],
  [parseControllerLightingRequest, { ...lighting, settings: { ...settings, brightness: 0 } }],
  [parseControllerQueryRequest, query],
  [parseControllerQueryRequest, { ...query, cursor: null, thingId: 'thing-1' }],
  [parseControllerImportRequest, { ...bind, controllerId: id('2') }],
  [parseControllerImportRequest, { ...bind, action: 'importChild' }],
  [parseControllerImportRequest, { ...bind, name: 'n'.repeat(101) }],
  [parseControllerGroupRequest, { operation: 'list', ...ids, expectedRevision: 0 }],
  [parseControllerGroupRequest, { ...resync, expectedTargetHash: 'A'.repeat(32) }],
  [parseControllerGroupRequest, { ...resync, expectedTargetHash: 'a'.repeat(31) }],
  [parseControllerGroupRequest, { ...sync, membershipDeviceIds: [id('7'), id('7')] }],
  [parseControllerGroupRequest, { ...save, expectedRevision: -1 }],
  [parseControllerGroupRequest, { ...save, expectedRevision: 1.5 }],
  [parseControllerGroupRequest, { ...save, group: { ...lampGroup, memberIds: [id('7')] } }],
  [parseControllerGroupRequest, { ...save, group: { ...lampGroup, kind: 'multi-channel-controller' } }],
  [parseControllerGroupRequest, { ...save, group: { ...lampGroup, name: ' ' } }],
  [parseControllerGroupRequest, { ...save, group: { ...lampGroup, revision: 1 } }],
])('%o refuses %o', (parse, request) => {
  // The call is wrapped in a function so that expect can catch what it throws. Checking for the
  // class keeps an accidental TypeError from passing as a refusal.
  expect(() => parse(request)).toThrow(ControllerContractError)
})

test('what is sent is trimmed and sorted', () => {
  const bySerialNumber = parseControllerQueryRequest({
    ...query,
    action: 'lookupBySerialNumber',
    serialNumber: ' SN ',
  })
  expect(bySerialNumber).toMatchObject({ serialNumber: 'SN' })

  // With the two spaces around it the name has 102 characters, yet it passes, so the limit of 100
  // counts the trimmed text. The refusal table covers 101.
  const longName = 'n'.repeat(100)
  expect(parseControllerImportRequest({ ...bind, name: ` ${longName} ` }).name).toBe(longName)

  // The ids made from b and B differ only in case. They count as two members, keep their case and
  // sort by character code: 7, then B, then b.
  const unsorted = {
    ...save,
    group: { ...lampGroup, name: ' Trees ', memberIds: [id('b'), id('B'), id('7')] },
  }
  expect(parseControllerGroupRequest(unsorted)).toMatchObject({
    group: { name: 'Trees', memberIds: [id('7'), id('B'), id('b')] },
  })
  expect(parseControllerGroupRequest({ ...sync, membershipDeviceIds: [id('8'), id('7')] })).toMatchObject({
    membershipDeviceIds: [id('7'), id('8')],
  })
})
