// Every command that devices take, with its parameters. A command stands with those that go the same ways: each way
// has a table of its own, and one that lacks a command doesn't compile.

import type {
  ControllerEffectRecipe,
  ControllerPreviewSettings,
  LightStripDirection,
  StripCloudIntent,
  StripEffectDesign,
  TidroProgram,
  TidroSettingsChanges,
} from '../../domain'
import type {
  LightChannelKind,
  MusicColorMode,
  MusicDirection,
  MusicEffect,
  Rgbw8Color,
} from '../../light-protocol'

export type CommandParameters = StripCommands &
  NearbyStripCommands &
  RemoteStripCommands &
  SimulatedStripCommands &
  ControllerCommands &
  IrrigationCommands

export type CommandAction = keyof CommandParameters

/**
 * An action and its own parameters: to know the one is to know the other. Where a function took the two side by side and
 * joins them again, it says `as Command`, for its signature has matched them.
 */
export type Command<Action extends CommandAction = CommandAction> = {
  [Each in Action]: { action: Each; parameters: CommandParameters[Each] }
}[Action]

export type StripAction = keyof StripCommands
export type BluetoothStripAction = StripAction | keyof NearbyStripCommands
export type CloudStripAction = StripAction | keyof RemoteStripCommands
export type ControllerCommandAction = keyof ControllerCommands
export type IrrigationAction = keyof IrrigationCommands

/** Over Bluetooth and through the cloud. */
type StripCommands = {
  'light.power.set': { on: boolean }
  /** Percent. */
  'light.brightness.set': { brightness: number }
  /** Over Bluetooth a strip keeps its brightness. */
  'light.color.setGlobal': { color: ChannelColor; brightnessPercent?: number }
  'light.color.setTemperature': { kelvin: number; brightnessPercent: number }
  /** The cloud knows no topology revisions. */
  'light.color.paintSegments': { topologyRevision: number; assignments: readonly SegmentAssignment[] }
  'light.scene.apply': { sceneId: number }
  /** Speed and intensity are bytes. What is left out stays as the scene has it. */
  'light.scene.parameters.set': {
    sceneId: number
    speed?: number
    intensity?: number
    direction?: LightStripDirection
    colors?: readonly ChannelColor[]
  }
  'light.effect.stop': NoParameters
  'light.music.configure': LightMusicCommand
}

/** Only over Bluetooth. */
type NearbyStripCommands = {
  /** The signal is that of whoever made the design. */
  'light.effect.applyDesign': {
    design: StripEffectDesign
    producerSignal?: AbortSignal
    requiredSegmentCount?: number | null
  }
  'light.wifi.provisioning.read': NoParameters
  'light.wifi.provisioning.configure': { ssid: string; password: string; hidden: boolean }
  'light.wifi.provisioning.cancel': NoParameters
  'light.topology.preview': { totalSegments: number; expectedRevision: number; profileId?: number }
  'light.topology.commit': { transactionId: string; expectedRevision: number }
  'light.topology.cancel': { transactionId: string }
}

/** Only through the cloud. */
type RemoteStripCommands = {
  /** The signal is that of the screen that made the intent. */
  'light.strip.execute': { intent: StripCloudIntent; producerSignal?: AbortSignal }
}

/** No way carries these: their protocol is unknown. The simulated strip takes them. */
type SimulatedStripCommands = {
  'light.diy.upload': DiyProgram
  'light.diy.start': DiyProgram
}

/** Through the cloud, for the controller, one of its outputs, a lamp or a group, as the target's endpoint says. */
type ControllerCommands = {
  'controller.power.set': { on: boolean }
  'controller.output.power.set': { on: boolean }
  'controller.child.power.set': { on: boolean }
  'controller.child.preview.set': { settings: ControllerPreviewSettings }
  'controller.group.power.set': OfGroup & { on: boolean }
  'controller.group.brightness.set': OfGroup & { percent: number }
  'controller.group.preview.set': OfGroup & { settings: ControllerPreviewSettings }
  'controller.group.effect.set': OfGroup & { recipe: ControllerEffectRecipe }
}

/** Over Bluetooth. */
type IrrigationCommands = {
  'irrigation.zone.open': { zone: number; durationSeconds: number }
  'irrigation.zone.close': { zone: number }
  'irrigation.runtime.read': NoParameters
  'irrigation.settings.read': NoParameters
  'irrigation.settings.write': { patch: TidroSettingsChanges }
  'irrigation.program.read': NoParameters
  'irrigation.program.write': { slot: TidroProgram['tag']; program: TidroProgram }
  'irrigation.records.read': NoParameters
  'irrigation.records.delete': NoParameters
  /** The PIN itself never travels in a command. */
  'irrigation.password.update': { credentialAlias: string }
}

type NoParameters = Record<string, never>

/** Each channel 0 to 255; a missing one is dark. */
export type ChannelColor = Partial<Record<LightChannelKind, number | null>>

export type SegmentAssignment = {
  start: number
  /** The last segment of the range. */
  end: number
  color: ChannelColor
  /** 0 to 255 dims the colour; 255 when left out. */
  brightness?: number
}

export type LightMusicCommand = {
  /** False ends the music, and nothing else counts. */
  enabled: boolean
  /** Percent, as is the intensity. */
  sensitivity: number
  intensity: number
  source: 'phone-microphone' | 'controller-microphone'
  effect?: MusicEffect
  colorMode?: MusicColorMode
  direction?: MusicDirection
  color?: Rgbw8Color
  colors?: readonly Rgbw8Color[]
}

type DiyProgram = { programId: string; contentHash: string }

/** The group as the user saw it. */
type OfGroup = { expectedRevision: number }
