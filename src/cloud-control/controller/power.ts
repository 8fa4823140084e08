import { can } from '../../device-control'
import type { YardRole } from '../../domain'
import type {
  ControllerConnection,
  ControllerEndpoint,
  ControllerGroup,
  MultiChannelController,
} from './multi-channel-controller'

export type AggregatePower = 'on' | 'off' | 'mixed' | 'unknown'

/** Takes null for an output or lamp that hasn't reported. */
export function outputPower(states: readonly (boolean | null)[]): AggregatePower {
  if (states.length === 0 || states.includes(null)) return 'unknown'
  if (!states.includes(false)) return 'on'
  return states.includes(true) ? 'mixed' : 'off'
}

export const controllerPower = ({ outputs }: MultiChannelController): AggregatePower =>
  outputPower(outputs.map(({ on }) => on))

export function controllerGroupMembers(
  { endpoints }: MultiChannelController,
  { memberIds }: Pick<ControllerGroup, 'memberIds'>,
): ControllerEndpoint[] {
  return endpoints.filter(({ id }) => memberIds.includes(id))
}

/** Groups, and whatever the caller vouches for, can be used while the controller is away. */
export function canUseController(
  role: YardRole,
  use: string,
  online: ControllerConnection,
  isOverridden = false,
): boolean {
  if (!can(role, 'device.control')) return false
  if (use === 'settings') return role === 'owner'
  return use === 'group' || isOverridden || online === 'online'
}
