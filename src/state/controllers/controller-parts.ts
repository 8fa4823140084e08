// What somebody has pressed on a controller is shown until it's known what became of it. The hub keeps such wishes by
// output and by lamp: a switch of all outputs means each of them, that of a lamp group each of its lamps that can obey.

import {
  type AggregatePower,
  atRest,
  type ControllerGroup,
  type controllerTargetKey,
  type MultiChannelController,
  outputPower,
  readyGroupLamps,
} from '../../cloud-control'
import type { OpenWishes } from '../../device-hub'

/** What a command goes to; "master" stands for all outputs. */
export type CommandedPart = 'master' | ReturnType<typeof controllerTargetKey>

export function wishKeysOf(controller: MultiChannelController, part: CommandedPart): string[] {
  const { id, outputs, groups } = controller
  if (part === 'master') return outputs.map((output) => `${id}:output:${output.id}`)
  const group = groups.find((candidate) => part === `group:${candidate.id}`)
  return group
    ? obedientLampIds(controller, group).map((lampId) => `${id}:child:${lampId}`)
    : [`${id}:${part}`]
}

/** A dead lamp says nothing of its group. Where none can obey, all of them count. */
function obedientLampIds(
  controller: MultiChannelController,
  { id: groupId, memberIds, cloud }: ControllerGroup,
): readonly string[] {
  const target = { kind: 'group', groupId, expectedRevision: cloud?.revision ?? 0 } as const
  const ready = readyGroupLamps(atRest(controller), 'owner', target, 'power')
  return ready.length > 0 ? ready : memberIds
}

/** Unknown as soon as one of its outputs or lamps is. */
export const partPower = (controller: MultiChannelController, part: CommandedPart): AggregatePower =>
  powerOf(controller, wishKeysOf(controller, part))

/** Of the outputs and lamps with these keys. */
export function powerOf(
  { id, outputs, endpoints }: MultiChannelController,
  keys: readonly string[],
): AggregatePower {
  const power = new Map<string, boolean | null>([
    ...outputs.map((output) => [`${id}:output:${output.id}`, output.on] as const),
    ...endpoints.map((lamp) => [`${id}:child:${lamp.id}`, lamp.on] as const),
  ])
  return outputPower(keys.map((key) => power.get(key) ?? null))
}

export function withOpenWishes(
  controller: MultiChannelController,
  openWishes: OpenWishes,
): MultiChannelController {
  const { id, outputs, endpoints } = controller
  if (!Object.keys(openWishes).some((key) => key.startsWith(id))) return controller
  return {
    ...controller,
    // A scene means the controller as a whole.
    outputs: outputs.map((output) => ({
      ...output,
      on: openWishes[`${id}:output:${output.id}`]?.on ?? openWishes[id]?.on ?? output.on,
    })),
    endpoints: endpoints.map((lamp) => ({
      ...lamp,
      on: openWishes[`${id}:child:${lamp.id}`]?.on ?? lamp.on,
    })),
  }
}
