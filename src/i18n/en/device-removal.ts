/**
 * English wording for deleting a device: the warning, what still uses the device, the confirmation
 * by typed name, and the reasons that block deletion. The `blockers` keys are reason codes, so
 * they must stay as they are while their sentences may change. The summary lines take ready
 * counts, such as two groups and one scene giving “In groups 2 · In scenes 1”.
 */
export const deviceRemoval = {
  title: 'Delete device',
  warning:
    'Deleting a device from the cloud leaves its own schedules and scenes in place and switches nothing off. It may keep running them while offline, so disconnect it from power or remove it first.',
  uses: 'Bindings {{bindings}} · Child devices {{children}} · Schedules {{schedules}}',
  references: 'In groups {{groups}} · In scenes {{scenes}}',
  unfinished: 'Unfinished commands {{commands}} · Unfinished processes {{processes}}',
  typeName: 'Enter “{{name}}” to confirm',
  isDisconnected: 'I have disconnected or removed the device',
  blockers: {
    child_devices: "A controller with lights can't be removed yet",
    scene_references: 'Take it out of its scenes first',
    group_references: 'Take it out of its groups first',
    commands_unresolved: 'Some of its commands are unfinished. Check again later.',
    lifecycle_unresolved: 'Some of its processes are unfinished. Check again later.',
    binding_ambiguous: 'Something is wrong with its binding. Check again.',
  },
  readAgain: 'Check again',
  reading: 'Checking…',
  confirm: 'Delete',
  deleting: 'Deleting…',
  failed: "Couldn't complete this. Try again later.",
}
