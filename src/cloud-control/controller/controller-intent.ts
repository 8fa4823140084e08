// What a device command asks of a controller, checked before anything is sent.

import {
  type CommandTarget,
  ControlAdapterError,
  type ControllerCommandAction,
  type DeviceCommand,
} from '../../device-control'
import {
  type ControllerAction,
  type ControllerCommandTarget,
  controllerOutputIds,
  isWholeNumber,
  parseControllerAction,
  parseControllerPreview,
} from '../../domain'

/**
 * A master intent has no target, because the master call takes only the wanted state.
 */
export type ControllerIntent =
  /** All outputs at once. */
  | { operation: 'master'; on: boolean }
  | { operation: 'control'; target: ControllerCommandTarget; action: ControllerAction }

/**
 * Serves both as the dispatch table and as the list of supported actions; the mapped type demands
 * an entry for every ControllerCommandAction. In the entries that use control the target is read
 * first, so a command with a bad target and a bad parameter is refused for its target.
 */
const readers: {
  [Action in ControllerCommandAction]: (command: DeviceCommand<Action>) => ControllerIntent
} = {
  'controller.power.set': (command) => {
    // Dropping the endpoint silently would switch all outputs for a command that named one.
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
}

/**
 * With the in operator, an action such as constructor would be found on the prototype and pass.
 */
export const isForController = (command: DeviceCommand): command is DeviceCommand<ControllerCommandAction> =>
  Object.hasOwn(readers, command.action)

/**
 * The action must have passed isForController; for any other there is no reader to call.
 */
export const readControllerIntent = <Action extends ControllerCommandAction>(
  command: DeviceCommand<Action>,
): ControllerIntent => readers[command.action](command)

/** Nothing has been sent, so another route may still take the command. */
export const refusal = (code: string) => new ControlAdapterError(code, 'cloud', 'not-started', code)

const control = (target: ControllerCommandTarget, action: ControllerAction): ControllerIntent => ({
  operation: 'control',
  target,
  action,
})

type Addressed = { target: CommandTarget }

/** A command with such a parameter. */
type With<Parameter extends string> = { parameters: Record<Parameter, unknown> }

function readOutput({ target }: Addressed): ControllerCommandTarget {
  // The whole text must match, so output:1 is found while output:01 and a missing endpoint are
  // refused.
  const outputId = controllerOutputIds.find((id) => target.endpointId === `output:${id}`)
  if (!outputId) throw refusal('controller_output_target_invalid')
  return { kind: 'output', outputId }
}

/**
 * Any text after the prefix is accepted. Whether such a lamp exists is left to the cloud.
 */
function readChild(command: Addressed): ControllerCommandTarget {
  const childDeviceId = endpointAfter('child:', command)
  if (!childDeviceId) throw refusal('controller_child_target_invalid')
  return { kind: 'child', childDeviceId }
}

function readGroup(command: Addressed & With<'expectedRevision'>): ControllerCommandTarget {
  const groupId = endpointAfter('group:', command)
  if (!groupId) throw refusal('controller_group_target_invalid')
  const { expectedRevision } = command.parameters
  // The type is checked before the comparison, so the text '3' is refused and not converted.
  // Revision 0 is refused as well.
  if (!isWholeNumber(expectedRevision) || expectedRevision < 1) {
    throw refusal('controller_group_revision_invalid')
  }
  return { kind: 'group', groupId, expectedRevision }
}

/**
 * A missing endpoint, another prefix and a bare prefix all give empty text, so callers need a
 * single check: child:a gives a, while group:a read as a child gives nothing.
 */
function endpointAfter(prefix: string, { target: { endpointId = '' } }: Addressed): string {
  return endpointId.startsWith(prefix) ? endpointId.slice(prefix.length) : ''
}

function readOn({ parameters: { on } }: With<'on'>): boolean {
  // Truthy values such as 1 are refused, not read as on.
  if (typeof on !== 'boolean') throw refusal('controller_power_invalid')
  return on
}

const readPower = (command: With<'on'>): ControllerAction => ({ kind: 'power', on: readOn(command) })

const readPreview = ({ parameters: { settings } }: With<'settings'>): ControllerAction => ({
  kind: 'preview',
  settings: refusingWith('controller_preview_invalid', () => parseControllerPreview(settings)),
})

const readBrightness = ({ parameters: { percent } }: With<'percent'>): ControllerAction =>
  refusingWith('controller_brightness_invalid', () => parseControllerAction({ kind: 'brightness', percent }))

const readEffect = ({ parameters: { recipe } }: With<'recipe'>): ControllerAction =>
  refusingWith('controller_effect_invalid', () => parseControllerAction({ kind: 'effect', recipe }))

/**
 * Replaces whatever the parser throws by a refusal with the given code. The adapter passes such an
 * error on unchanged, so the caller learns that nothing was sent.
 */
function refusingWith<Result>(code: string, parse: () => Result): Result {
  try {
    return parse()
  } catch {
    throw refusal(code)
  }
}
