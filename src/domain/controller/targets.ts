// What a controller command acts on, and whose lighting is saved.

import { controllerBusinessId, readExactRecord, readOneOf, readRecord, readRevision } from './fields'
import { type ControllerOutputId, controllerOutputIds } from './products'

/** `expectedRevision` is the group's own revision, as the sender last read it. */
export type ControllerCommandTarget =
  | { kind: 'output'; outputId: ControllerOutputId }
  | { kind: 'child'; childDeviceId: string }
  | { kind: 'group'; groupId: string; expectedRevision: number }

export type ControllerTarget = ControllerCommandTarget | { kind: 'controller-outputs' }

export type ControllerLightingTarget =
  { kind: 'child'; childDeviceId: string } | { kind: 'group'; groupId: string }

export function readControllerTarget(value: unknown): ControllerTarget {
  const kind = readOneOf(readRecord(value).kind, ['output', 'controller-outputs', 'child', 'group'])
  switch (kind) {
    case 'output':
      return {
        kind,
        outputId: readOneOf(readExactRecord(value, ['kind', 'outputId']).outputId, controllerOutputIds),
      }
    case 'controller-outputs':
      readExactRecord(value, ['kind'])
      return { kind }
    case 'child':
      return readChildTarget(value)
    case 'group': {
      const { groupId, expectedRevision } = readExactRecord(value, ['kind', 'groupId', 'expectedRevision'])
      return {
        kind,
        groupId: controllerBusinessId(groupId),
        expectedRevision: readRevision(expectedRevision),
      }
    }
  }
}

export function parseControllerLightingTarget(value: unknown): ControllerLightingTarget {
  const kind = readOneOf(readRecord(value).kind, ['child', 'group'])
  if (kind === 'child') return readChildTarget(value)
  return { kind, groupId: controllerBusinessId(readExactRecord(value, ['kind', 'groupId']).groupId) }
}

function readChildTarget(value: unknown): { kind: 'child'; childDeviceId: string } {
  const { childDeviceId } = readExactRecord(value, ['kind', 'childDeviceId'])
  return { kind: 'child', childDeviceId: controllerBusinessId(childDeviceId) }
}
