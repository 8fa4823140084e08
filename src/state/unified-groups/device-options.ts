// The app doesn't use this yet.

// Which lights can be put together into one group.

import type { ControllerEndpoint, MultiChannelController } from '../../cloud-control'
import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import { isMockLightStripDevice } from '../preview'

/**
 * The optional undefined fields let code read strip, controller or endpoint from an option of
 * either shape without narrowing it first; commonControllerLightingCapabilities relies on this for
 * endpoint.
 */
export type GroupDeviceOption = {
  key: string
  type: 'light-strip' | 'tw' | 'rgbtw'
  name: string
  subtitle: string
  /** What keeps the light from being chosen. */
  disabledReason?: 'cloud_binding_missing' | 'child_binding_missing' | 'child_capabilities_unavailable'
} & (
  | { strip: LocalDevice; controller?: undefined; endpoint?: undefined }
  | { controller: MultiChannelController; endpoint: ControllerEndpoint; strip?: undefined }
)

/** Light strips, then the lamps of controllers. With a scope only those of its account and yard. */
export const buildGroupDeviceOptions = (
  localDevices: readonly LocalDevice[],
  controllers: readonly MultiChannelController[],
  scope?: { accountId: string; yardId: string },
): GroupDeviceOption[] => [
  ...localDevices
    .filter(({ id, kind }) => kind === 'light-strip' && !isMockLightStripDevice(id))
    .filter(({ accountId, yardId }) => !scope || (accountId === scope.accountId && yardId === scope.yardId))
    .map(stripOption),
  ...controllers.flatMap((controller) => lampOptions(controller, scope?.yardId)),
]

/**
 * A strip without a cloud id stays in the list with a reason, so it can be shown though not
 * chosen. The key is a JSON array that starts with the kind, so a strip and a lamp with equal ids
 * still get different keys.
 */
function stripOption(strip: LocalDevice): GroupDeviceOption {
  return {
    key: JSON.stringify(['strip', strip.id]),
    type: 'light-strip',
    name: strip.displayName,
    subtitle: strip.model,
    strip,
    ...(boundCloudDeviceId(strip) === null && { disabledReason: 'cloud_binding_missing' }),
  }
}

/**
 * A controller gives no lamps at all if its cloud record is missing, is of another kind, carries
 * another id or, when a yard is given, belongs to another yard.
 */
function lampOptions(controller: MultiChannelController, yardId?: string): GroupDeviceOption[] {
  const { cloud } = controller
  const isKnown =
    cloud?.kind === 'multi-channel-controller' &&
    cloud.deviceId === controller.id &&
    (yardId === undefined || cloud.yardId === yardId)
  return isKnown ? controller.endpoints.flatMap((endpoint) => lampOption(controller, endpoint) ?? []) : []
}

/**
 * Null drops the endpoint from the list; a disabledReason keeps it there but marks it as not to be
 * chosen.
 */
function lampOption(
  controller: MultiChannelController,
  endpoint: ControllerEndpoint,
): GroupDeviceOption | null {
  const { id, name, type, cloud: lamp } = endpoint
  if (type !== 'tw' && type !== 'rgbtw') return null
  // The endpoint and its cloud record must agree on id, yard, parent and kind: an endpoint of type
  // tw needs a record of kind tw-light.
  const isItsLamp =
    lamp?.deviceId === id &&
    lamp.yardId === controller.cloud?.yardId &&
    lamp.parentDeviceId === controller.id &&
    lamp.kind === `${type}-light`
  if (!isItsLamp) return null

  const option = {
    key: JSON.stringify(['controller-child', controller.id, id]),
    type,
    name,
    subtitle: controller.name,
    controller,
    endpoint,
  }
  // Binding is looked at first, so an unbound lamp that also lacks controls reports
  // child_binding_missing.
  if (lamp.topology !== 'bound') return { ...option, disabledReason: 'child_binding_missing' }
  const canJoin = lamp.control?.power && lamp.control.preview
  return canJoin ? option : { ...option, disabledReason: 'child_capabilities_unavailable' }
}

/** The first light chosen decides the group's type; until then all are offered. */
export function filterGroupDeviceOptions(
  options: readonly GroupDeviceOption[],
  keys: readonly string[],
): GroupDeviceOption[] {
  // The order of the keys counts, not that of the options. Keys without an option are skipped, so
  // an unknown key followed by that of a tw lamp still narrows the list to tw.
  const first = keys.flatMap((key) => options.find((option) => option.key === key) ?? [])[0]
  return options.filter(({ type }) => !first || type === first.type)
}

/** What every chosen lamp can do. */
export type ControllerLightingCapabilities = {
  power: boolean
  brightness: boolean
  preview: boolean
  color: boolean
  effect: boolean
  temperature: { minimumKelvin: number; maximumKelvin: number } | null
}

export function commonControllerLightingCapabilities(
  options: readonly GroupDeviceOption[],
): ControllerLightingCapabilities {
  const type = options[0]?.type
  // A strip, or a lamp without control data, adds nothing here. The count then falls short of the
  // options, isUniform turns false and no capability is left.
  const controls = options.flatMap(({ endpoint }) => endpoint?.cloud?.control ?? [])
  const isUniform =
    type !== undefined &&
    controls.length === options.length &&
    options.every((option) => option.type === type)
  const allCan = (skill: 'power' | 'brightness' | 'preview' | 'color' | 'effect') =>
    isUniform && controls.every((control) => control[skill])

  const ranges = controls.flatMap(({ temperature }) => temperature ?? [])
  // The common range runs from the highest minimum to the lowest maximum: 2700–6500 and 3000–5000
  // give 3000–5000, while 2000–3000 and 4000–6000 give 4000 to 3000, hence null. Without ranges
  // these are -Infinity and Infinity, which pass the comparison, so the count and isUniform must
  // rule that case out.
  const minimumKelvin = Math.max(...ranges.map((range) => range.minimumKelvin))
  const maximumKelvin = Math.min(...ranges.map((range) => range.maximumKelvin))
  const hasCommonRange = isUniform && ranges.length === options.length && minimumKelvin <= maximumKelvin

  return {
    power: allCan('power'),
    brightness: allCan('brightness'),
    preview: allCan('preview'),
    color: type === 'rgbtw' && allCan('color'),
    effect: type === 'rgbtw' && allCan('effect'),
    temperature: hasCommonRange ? { minimumKelvin, maximumKelvin } : null,
  }
}
