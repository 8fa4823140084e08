// What has to be known of each command, whichever way it goes. Whoever adds one answers all of it here.

import type { BleCommandPolicy } from '../../ble'
import type { Command, CommandAction, CommandParameters, StripAction } from './commands'

type Aspects = {
  on: boolean
  /** A colour, an effect or a scene. */
  look: true
  /** Percent. */
  brightness: number
}

/** What a command, or a press, sets: at least one thing. */
export type Wished = { [Aspect in keyof Aspects]: Pick<Aspects, Aspect> & Partial<Aspects> }[keyof Aspects]

type CommandTraits<Action extends CommandAction> = {
  /** Guests may send it, too. */
  isReadOnly: boolean
  /** Whether it may be sent again without knowing what became of it; "unheard" as long as nothing of it has arrived. */
  mayRepeat: 'always' | 'unheard' | 'never'
  /** The phone may fall asleep before it's out. Nobody wants it to happen when the phone wakes up. */
  isMomentary: boolean
  /** Of those that wait for a strip beside the phone, only the newest one is sent. */
  newestOf: BleCommandPolicy['latestOnlyKey'] | null
  /** What keeps the link to a strip while it goes on. */
  activity: 'music' | 'topology' | 'wifi-provisioning' | null
  /** Whatever was asked for later takes its place; null where a command sets nothing that a light shows. */
  sets: ((parameters: CommandParameters[Action]) => Wished) | (Action extends StripAction ? never : null)
}

const plain = { isReadOnly: false, newestOf: null, activity: null, sets: null } as const
const reading = { ...plain, isReadOnly: true, mayRepeat: 'always', isMomentary: false } as const
const once = { ...plain, mayRepeat: 'never', isMomentary: false } as const
const ofLength = { ...once, activity: 'topology' } as const
/** What it sets is noted where it's asked for: it may be meant for one part of a device. */
const ofPart = { ...plain, mayRepeat: 'always', isMomentary: true } as const
const ofLight = { ...ofPart, sets: () => ({ look: true }) as const }
/** A show switches a strip on. */
const show = { ...ofLight, sets: () => ({ on: true, look: true }) as const }

const traits: { [Action in CommandAction]: CommandTraits<Action> } = {
  'light.power.set': { ...ofLight, sets: ({ on }) => ({ on }) },
  'light.brightness.set': { ...ofLight, newestOf: 'brightness', sets: ({ brightness }) => ({ brightness }) },
  'light.color.setGlobal': { ...ofLight, newestOf: 'global-color' },
  'light.color.setTemperature': { ...ofLight, newestOf: 'global-color' },
  'light.color.paintSegments': show,
  'light.scene.apply': show,
  'light.scene.parameters.set': { ...show, newestOf: 'scene-parameters' },
  'light.effect.stop': ofLight,
  'light.effect.applyDesign': { ...show, mayRepeat: 'unheard' },
  'light.music.configure': {
    ...ofLight,
    activity: 'music',
    sets: ({ enabled }) => ({ look: true, ...(enabled && { on: true }) }),
  },
  'light.strip.execute': show,
  'light.diy.upload': once,
  'light.diy.start': { ...plain, mayRepeat: 'always', isMomentary: true },

  'light.topology.preview': ofLength,
  'light.topology.commit': ofLength,
  'light.topology.cancel': ofLength,
  'light.wifi.provisioning.read': { ...reading, activity: 'wifi-provisioning' },
  'light.wifi.provisioning.configure': { ...once, activity: 'wifi-provisioning' },
  'light.wifi.provisioning.cancel': { ...once, activity: 'wifi-provisioning' },

  'controller.power.set': ofPart,
  'controller.output.power.set': ofPart,
  'controller.child.power.set': ofPart,
  'controller.child.preview.set': ofPart,
  'controller.group.power.set': ofPart,
  'controller.group.brightness.set': ofPart,
  'controller.group.preview.set': ofPart,
  'controller.group.effect.set': ofPart,

  'irrigation.zone.open': { ...once, isMomentary: true },
  'irrigation.zone.close': once,
  'irrigation.runtime.read': reading,
  'irrigation.settings.read': reading,
  'irrigation.settings.write': { ...plain, mayRepeat: 'always', isMomentary: false },
  'irrigation.program.read': reading,
  'irrigation.program.write': { ...once, isMomentary: true },
  'irrigation.records.read': reading,
  'irrigation.records.delete': once,
  'irrigation.password.update': once,
}

/** Also of something that is no command, which nobody should repeat. */
export const traitsOf = (action: CommandAction): CommandTraits<never> => traits[action] ?? once

/** Null where that is nothing that a light shows. */
export function whatItSets(command: Command<StripAction>): Wished
export function whatItSets(command: Command): Wished | null
export function whatItSets({ action, parameters }: Command): Wished | null {
  return traitsOf(action).sets?.(parameters as never) ?? null
}

/** Whether the command may be repeated without knowing what became of it the first time. */
export const allowsBlindRetry = (action: CommandAction) => traitsOf(action).mayRepeat !== 'never'
