// The app doesn't use this yet.

// Edits of a controller that lives in memory only. Its lamps carry their appearance themselves.

import { type ControllerOutputId, isNumberWithin } from '../../domain'
import type {
  ControllerEndpoint,
  ControllerGroup,
  EndpointAppearance,
  MultiChannelController,
} from './multi-channel-controller'
import { controllerGroupMembers } from './power'

/**
 * The limit is checked before a static effect cuts the list down to one colour.
 */
export const MAX_ENDPOINT_COLORS = 12

const maxNameLength = 64

/** A white lamp has no colours, but every appearance names one. */
const white = '#FFFFFF'

/**
 * The device id is part of every command, and operation decides which other properties there are.
 */
export type MultiChannelCommand = { deviceId: string } & (
  | { operation: 'power'; on: boolean }
  | { operation: 'outputPower'; outputId: ControllerOutputId; on: boolean }
  | { operation: 'patchEndpoint'; endpointId: string; patch: Partial<EndpointAppearance> }
  | { operation: 'patchGroup'; groupId: string; patch: Partial<EndpointAppearance> }
  | { operation: 'saveGroup'; group: Omit<ControllerGroup, 'cloud'> }
  | { operation: 'removeGroup'; groupId: string }
  | { operation: 'settings'; name: string; areaId: string | null; homeVisible: boolean }
)

/**
 * Works out the next controller without changing the one passed in. Each problem throws before
 * anything is returned, so a failed command leaves the caller with the old state.
 */
export function reduceMultiChannel(
  controller: MultiChannelController,
  command: MultiChannelCommand,
): MultiChannelController {
  if (command.deviceId !== controller.id) throw new Error('device_not_found')
  const { outputs, endpoints, groups } = controller

  switch (command.operation) {
    case 'power':
      // Touches the outputs alone; the lamps keep their own state.
      return { ...controller, outputs: outputs.map((output) => ({ ...output, on: command.on })) }
    case 'outputPower': {
      // Looked up first because replace ignores an unknown id, and the command would seem to have
      // worked.
      const output = find(outputs, command.outputId, 'output_not_found')
      return { ...controller, outputs: replace(outputs, [{ ...output, on: command.on }]) }
    }
    case 'patchEndpoint': {
      const endpoint = find(endpoints, command.endpointId, 'endpoint_not_found')
      return { ...controller, endpoints: replace(endpoints, [patchEndpoint(endpoint, command.patch)]) }
    }
    case 'patchGroup': {
      const members = controllerGroupMembers(controller, find(groups, command.groupId, 'group_not_found'))
      // All or nothing: when the patch is out of range for one member, it throws and no lamp of
      // the group is changed.
      const patched = members.map((member) => patchEndpoint(member, command.patch))
      return { ...controller, endpoints: replace(endpoints, patched) }
    }
    case 'saveGroup':
      return { ...controller, groups: withGroup(controller, command.group) }
    case 'removeGroup':
      // Removing a group that isn't there is no error and leaves the groups as they were.
      return { ...controller, groups: groups.filter(({ id }) => id !== command.groupId) }
    case 'settings': {
      const { areaId, homeVisible } = command
      return { ...controller, name: readName(command.name, 'invalid_name'), areaId, homeVisible }
    }
  }
}

/**
 * Checks the merged lamp and not the patch alone. A lamp that has no appearance yet therefore
 * needs a patch that supplies levels, temperature and colours together.
 */
export function patchEndpoint(
  endpoint: ControllerEndpoint,
  patch: Partial<EndpointAppearance>,
): ControllerEndpoint {
  const patched = { ...endpoint, ...patch }
  const { brightness, speed, colors, temperature, temperatureRange, rgbEffect } = patched
  if (!isLevel(brightness) || !isLevel(speed)) throw new Error('invalid_level')
  if (!isPalette(colors)) throw new Error('invalid_palette')
  // Without a known range the bounds are as wide as finite numbers go, so the temperature must
  // still be a number.
  const { min, max } = temperatureRange ?? { min: -Number.MAX_VALUE, max: Number.MAX_VALUE }
  if (!isNumberWithin(temperature, min, max)) throw new Error('invalid_temperature')

  if (endpoint.type === 'tw') {
    // Read from the lamp as it was, not from the patch: a tw lamp keeps its first colour, or gets
    // white, whatever colours were sent. Those still had to be a valid palette above.
    const [ownColor = white] = endpoint.colors ?? []
    return { ...patched, colorMode: 'cct', rgbEffect: 'static', colors: [ownColor] }
  }
  // A static effect keeps the first colour only. The others are gone for good, so a later change
  // of effect starts from that one.
  return { ...patched, colors: rgbEffect === 'static' ? colors.slice(0, 1) : colors }
}

/** Lamps of the cloud don't report one. */
export function hasEndpointAppearance(
  endpoint: ControllerEndpoint,
): endpoint is ControllerEndpoint & EndpointAppearance {
  // The default makes a lamp without colours fail the length test below instead of throwing.
  const { cloud, brightness, temperature, speed, colorMode, rgbEffect, colors = [] } = endpoint
  const hasLevels = [brightness, temperature, speed].every((level) => typeof level === 'number')
  return !cloud && hasLevels && colorMode !== undefined && rgbEffect !== undefined && colors.length > 0
}

/** Whether all of the lamps look the same. */
export function uniformAppearance(endpoints: readonly ControllerEndpoint[]): boolean {
  // Colours are compared without regard to case, so #ffffff equals #FFFFFF, but their order
  // counts. Ids, types and whether a lamp is on are left out.
  const looks = endpoints.map(({ brightness, temperature, colorMode, rgbEffect, speed, colors }) =>
    JSON.stringify([
      brightness,
      temperature,
      colorMode,
      rgbEffect,
      speed,
      colors?.map((color) => color.toUpperCase()),
    ]),
  )
  // An empty list counts as uniform, as does a single lamp.
  return new Set(looks).size <= 1
}

/** A lamp is in one group at most, and a group that is left with a single lamp is none. */
function withGroup(
  { endpoints, groups }: MultiChannelController,
  { id, name, type, memberIds }: Omit<ControllerGroup, 'cloud'>,
): ControllerGroup[] {
  // Repeated ids are dropped before members are counted, so ['a', 'a'] is one lamp and too few for
  // a group.
  const group = { id, type, name: readName(name, 'invalid_group'), memberIds: [...new Set(memberIds)] }
  const isLamp = (memberId: string) =>
    endpoints.some((endpoint) => endpoint.id === memberId && endpoint.type === type)
  if (type === 'other' || group.memberIds.length < 2 || !group.memberIds.every(isLamp)) {
    throw new Error('invalid_group')
  }

  // The saved group takes its members from the others. With a group of a, b and c, saving another
  // with c and d leaves a and b; saving one with b and c leaves a alone, and that group
  // disappears.
  const others = groups
    .filter((other) => other.id !== id)
    .map((other) => ({
      ...other,
      memberIds: other.memberIds.filter((memberId) => !group.memberIds.includes(memberId)),
    }))
  // The saved group goes to the end, even when it replaces one that stood earlier.
  return [...others.filter((other) => other.memberIds.length >= 2), group]
}

/**
 * The length is taken after trimming, so outer spaces don't count towards the 64. The caller picks
 * the error, as groups and settings report a bad name differently.
 */
function readName(text: string, problem: string): string {
  const name = text.trim()
  if (name === '' || name.length > maxNameLength) throw new Error(problem)
  return name
}

const isLevel = (level: unknown) => isNumberWithin(level, 1, 100)

/**
 * Accepts 1 to 12 colours, each a # with exactly six hex digits in either case; short forms such
 * as #fff fail.
 */
function isPalette(colors: string[] | undefined): colors is string[] {
  return (
    Array.isArray(colors) &&
    colors.length >= 1 &&
    colors.length <= MAX_ENDPOINT_COLORS &&
    colors.every((color) => /^#[0-9a-f]{6}$/i.test(color))
  )
}

function find<Item extends { id: string }>(items: readonly Item[], id: string, problem: string): Item {
  const item = items.find((candidate) => candidate.id === id)
  if (!item) throw new Error(problem)
  return item
}

/**
 * Keeps the order of the items and puts in the changed ones by id. A changed item whose id isn't
 * in the list is ignored, not added.
 */
function replace<Item extends { id: string }>(items: readonly Item[], changed: readonly Item[]): Item[] {
  return items.map((item) => changed.find(({ id }) => id === item.id) ?? item)
}
