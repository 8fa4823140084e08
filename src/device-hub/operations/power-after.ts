import type { Command } from '../../device-control'

/** What a light strip's power is once it has obeyed; null when the command leaves it as it was. */
export function powerAfter(command: Command): boolean | null {
  switch (command.action) {
    case 'light.power.set':
      return command.parameters.on
    case 'light.music.configure':
      return command.parameters.enabled || null
    // A show switches the strip on.
    case 'light.color.paintSegments':
    case 'light.scene.apply':
    case 'light.scene.parameters.set':
    case 'light.strip.execute':
      return true
    default:
      return null
  }
}
