// One effect of the library on all strips of a light group, over Bluetooth. A group or an effect that changes
// underway stops the run before anything is sent.

import { isWholeNumber, type StripEffectRecord } from '../../domain'
import { hasLightFeature, LightCapabilityFeature } from '../../light-protocol'
import { type RequestedCommand, type ScopeCheck, throwIfAborted } from '../core'
import { type EffectStripSnapshot, showsColors, validateBluetoothStripEffect } from './effect-playability'

export type GroupEffectMember = {
  /** The strip's session is ready, on the current connection. */
  ready: boolean
  snapshot: EffectStripSnapshot | null
}

/** The kinds of effect that all members play alike. */
export type GroupEffectSupport = {
  recipe: boolean
  segment: boolean
  doodle: boolean
  /** Null when the members' counts differ. */
  segmentCount: number | null
}

export type BluetoothGroupEffectRequest = {
  groupId: string
  groupRevision: number
  effectId: string
  effectRevision: number
  yardId: string
  /** Aborted by the screen that asked for the effect. */
  signal: AbortSignal
}

export type EffectGroup = {
  id: string
  revision: number
  /** Local device ids, in the group's order. */
  memberIds: readonly string[]
}

export type BluetoothGroupEffectPort<Result> = {
  assertCurrent: ScopeCheck
  getGroup(): EffectGroup | null
  getMember(deviceId: string): GroupEffectMember | null
  readEffect(effectId: string, signal: AbortSignal): Promise<StripEffectRecord>
  /** Whether every member answers. */
  checkHealth(memberIds: readonly string[]): Promise<boolean>
  /** The guard is the commands' scope check. */
  execute(commands: RequestedCommand[], guard: ScopeCheck): Promise<Result>
}

const maximumDoodleSegments = 100

export function bluetoothGroupEffectSupport(
  memberIds: readonly string[],
  getMember: (deviceId: string) => GroupEffectMember | null,
): GroupEffectSupport {
  const strips = memberIds.map((id) => readySnapshot(getMember(id))).filter((strip) => strip !== null)
  const [first] = strips
  if (!first || strips.length < memberIds.length || !strips.every(hasSegments)) return noSupport

  const areAlike = strips.every((strip) => abilitiesOf(strip) === abilitiesOf(first))
  const { activeLogicalSegments, capabilities } = first
  const effects = capabilities.effects?.maximumVariants ?? {}
  const segmentCount = strips.every((strip) => strip.activeLogicalSegments === activeLogicalSegments)
    ? activeLogicalSegments
    : null
  const recipe = areAlike && Object.keys(effects).length > 0 && playsRecipes(first)
  const segment = areAlike && segmentCount !== null && showsColors(capabilities, 'hsb')
  const isDoodleSized = segmentCount !== null && segmentCount <= maximumDoodleSegments
  const doodle = recipe && segment && isDoodleSized && effects.doodle !== undefined
  return { recipe, segment, doodle, segmentCount }
}

/** Fails as a whole before anything is sent; from then on each strip has its own result. */
export async function executeBluetoothGroupEffect<Result>(
  { groupId, groupRevision, effectId, effectRevision, yardId, signal }: BluetoothGroupEffectRequest,
  port: BluetoothGroupEffectPort<Result>,
): Promise<Result> {
  const currentMemberIds = () => {
    const group = port.getGroup()
    if (group?.id !== groupId || group.revision !== groupRevision || group.memberIds.length === 0) {
      throw new Error('light_group_revision_conflict')
    }
    return group.memberIds
  }
  const memberIds = [...currentMemberIds()]
  const guard = () => {
    throwIfAborted(signal)
    port.assertCurrent()
    const current = currentMemberIds()
    if (current.length !== memberIds.length || current.some((id, index) => id !== memberIds[index])) {
      throw new Error('light_group_revision_conflict')
    }
  }

  guard()
  const saved = await port.readEffect(effectId, signal)
  guard()
  if (saved.id !== effectId || saved.yardId !== yardId || saved.revision !== effectRevision) {
    throw new Error('effect_revision_conflict')
  }
  // Its owner may go on editing it.
  const effect = structuredClone(saved)
  const { content: design, activeSegmentCount: requiredSegmentCount } = effect

  const assertPlayable = () => {
    guard()
    for (const id of memberIds) {
      const snapshot = readySnapshot(port.getMember(id))
      if (!snapshot) throw new Error('ble_connected_session_required')
      validateBluetoothStripEffect(design, snapshot, effect)
    }
  }
  assertPlayable()
  if (!(await port.checkHealth(memberIds))) throw new Error('ble_connected_session_required')
  assertPlayable()

  const commands = memberIds.map((deviceId) => ({
    target: { deviceId },
    action: 'light.effect.applyDesign' as const,
    parameters: { design, producerSignal: signal, requiredSegmentCount },
  }))
  return port.execute(commands, guard)
}

const noSupport: GroupEffectSupport = { recipe: false, segment: false, doodle: false, segmentCount: null }

const readySnapshot = (member: GroupEffectMember | null) => (member?.ready ? member.snapshot : null)

const hasSegments = ({ activeLogicalSegments }: EffectStripSnapshot) =>
  isWholeNumber(activeLogicalSegments) && activeLogicalSegments >= 1

const playsRecipes = ({ capabilities }: EffectStripSnapshot) =>
  hasLightFeature(capabilities, LightCapabilityFeature.builtinRecipe)

/** Equal texts for strips that play every effect alike. */
function abilitiesOf(strip: EffectStripSnapshot): string {
  const { colorFeatureMap, effects } = strip.capabilities
  const variants = Object.entries(effects?.maximumVariants ?? {}).sort(([a], [b]) => (a < b ? -1 : 1))
  return JSON.stringify([colorFeatureMap, playsRecipes(strip), variants])
}
