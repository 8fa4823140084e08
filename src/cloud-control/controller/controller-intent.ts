// What a device command asks of a controller, checked before anything is sent.

import { ControlAdapterError, type DeviceCommand } from '../../device-control'
import {
  type ControllerAction,
  type ControllerCommandTarget,
  controllerOutputIds,
  parseControllerAction,
  parseControllerPreview,
} from '../../domain/controller'
import { isWholeNumber } from '../../domain/plain-values'

export type ControllerIntent =
  /** All outputs at once. */
  | { operation: 'master'; on: boolean }
  | { operation: 'control'; target: ControllerCommandTarget; action: ControllerAction }

type IntentReader = (command: DeviceCommand) => ControllerIntent

const readers: ReadonlyMap<string, IntentReader> = new Map(
  Object.entries<IntentReader>({
    'controller.power.set': (command) => {
      if (command.target.endpointId !== undefined) throw refusal('controller_master_target_invalid')
      return { operation: 'master', on: readOn(command) }
    },
    'controller.output.power.set': (command) => control(readOutput(command), readPower(command)),
    'controller.child.power.set': (command) => control(readChild(command), readPower(command)),
    'controller.child.preview.set': (command) => control(readChild(command), readPreview(command)),
    'controller.group.power.set': (command) => control(readGroup(command), readPower(command)),
    'controller.group.brightness.set': (command) => control(readGroup(command), readBrightness(command)),
    'controller.group.preview.set': (command) => control(readGroup(command), readPreview(command)),
    'controller.group.effect.set': (command) => control(readGroup(command), readEffect(command)),
  }),
)

/** Null for an action that controllers don't know. */
export const controllerIntentReader = (action: string) => readers.get(action) ?? null

/** Nothing has been sent, so another route may still take the command. */
export const refusal = (code: string) => new ControlAdapterError(code, 'cloud', 'not-started', code)

const control = (target: ControllerCommandTarget, action: ControllerAction): ControllerIntent => ({
  operation: 'control',
  target,
  action,
})

function readOutput({ target }: DeviceCommand): ControllerCommandTarget {
  const outputId = controllerOutputIds.find((id) => target.endpointId === `output:${id}`)
  if (!outputId) throw refusal('controller_output_target_invalid')
  return { kind: 'output', outputId }
}

function readChild(command: DeviceCommand): ControllerCommandTarget {
  const childDeviceId = endpointAfter('child:', command)
  if (!childDeviceId) throw refusal('controller_child_target_invalid')
  return { kind: 'child', childDeviceId }
}

function readGroup(command: DeviceCommand): ControllerCommandTarget {
  const groupId = endpointAfter('group:', command)
  if (!groupId) throw refusal('controller_group_target_invalid')
  const { expectedRevision } = command.parameters
  if (!isWholeNumber(expectedRevision) || expectedRevision < 1) {
    throw refusal('controller_group_revision_invalid')
  }
  return { kind: 'group', groupId, expectedRevision }
}

function endpointAfter(prefix: string, { target: { endpointId = '' } }: DeviceCommand): string {
  return endpointId.startsWith(prefix) ? endpointId.slice(prefix.length) : ''
}

function readOn({ parameters: { on } }: DeviceCommand): boolean {
  if (typeof on !== 'boolean') throw refusal('controller_power_invalid')
  return on
}

const readPower = (command: DeviceCommand): ControllerAction => ({ kind: 'power', on: readOn(command) })

const readPreview = ({ parameters: { settings } }: DeviceCommand): ControllerAction => ({
  kind: 'preview',
  settings: refusingWith('controller_preview_invalid', () => parseControllerPreview(settings)),
})

const readBrightness = ({ parameters: { percent } }: DeviceCommand): ControllerAction =>
  refusingWith('controller_brightness_invalid', () => parseControllerAction({ kind: 'brightness', percent }))

const readEffect = ({ parameters: { recipe } }: DeviceCommand): ControllerAction =>
  refusingWith('controller_effect_invalid', () => parseControllerAction({ kind: 'effect', recipe }))

function refusingWith<Result>(code: string, parse: () => Result): Result {
  try {
    return parse()
  } catch {
    throw refusal(code)
  }
}
