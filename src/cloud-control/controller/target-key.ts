import type { ControllerCommandTarget, ControllerLightingTarget } from '../../domain'

/** One text for each output, lamp and group; commands name their endpoint with it. */
export function controllerTargetKey(
  target: ControllerCommandTarget | ControllerLightingTarget,
): `${'output' | 'child' | 'group'}:${string}` {
  switch (target.kind) {
    case 'output':
      return `output:${target.outputId}`
    case 'child':
      return `child:${target.childDeviceId}`
    case 'group':
      return `group:${target.groupId}`
  }
}
