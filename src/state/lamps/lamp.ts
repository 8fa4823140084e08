// One lamp or light strip as the controllers' screens show and edit it.

export type MultiChannelLamp = {
  id: string
  name: string
  /** "other" is a switched load, such as a pump, a fan or a socket. */
  type: 'light-strip' | 'rgbtw' | 'tw' | 'other'
  /** Null while nobody knows. */
  on: boolean | null
  /** Percent. */
  brightness: number
  /** Kelvin. */
  temperature: number
  colorMode: 'cct' | 'rgb'
  rgbEffect: 'static' | 'cycle' | 'pulse'
  /** 1 to 100, as are the two other strengths. */
  speed: number
  stripScene: 'none' | 'sunrise' | 'sunset' | 'rainbow' | 'twinkle'
  stripSceneId: number | null
  sceneIntensity: number
  sceneDirection: 'forward' | 'reverse' | 'ping-pong'
  /** What the strip's screen has open. */
  stripFeature: 'color' | 'segments' | 'scene' | 'diy' | 'music' | 'library'
  /** The saved effect in use. */
  stripLibraryEffect?: { id: string; revision: number; name: string } | null
  musicActive: boolean
  musicSensitivity: number
  /** Always the first of `colors`. */
  color: LampColor
  colors: LampColor[]
  effect: 'static' | 'breathe' | 'gradient' | 'flow' | 'chase'
  /** What the device itself said, where that is known. */
  reportedPower?: 'on' | 'off' | 'unknown'
  /** Only real lamps have a connection, and a range of temperatures of their own. */
  online?: 'online' | 'offline' | 'unknown'
  temperatureRange?: { minimum: number; maximum: number }
}

/** What it told last says nothing of it now. */
export const isAway = ({ online = 'online' }: Pick<MultiChannelLamp, 'online'>): boolean =>
  online !== 'online'

/** Whether it's on, as far as it can be asked. */
export const hasTold = (lamp: Pick<MultiChannelLamp, 'online' | 'reportedPower'>): boolean =>
  !isAway(lamp) && lamp.reportedPower !== 'unknown'

export const isLit = (lamp: Pick<MultiChannelLamp, 'on' | 'online'>): boolean =>
  lamp.on === true && !isAway(lamp)

/** What changes of a lamp. */
export type LampPatch = Partial<Omit<MultiChannelLamp, 'id' | 'type'>>

export type LampColor = {
  /** "#" and six digits in upper case. */
  hex: string
  preset: 'warm-white' | 'natural-white' | 'color'
}

export const warmWhite: LampColor = { hex: '#F0B45A', preset: 'warm-white' }
export const naturalWhite: LampColor = { hex: '#FFF0CA', preset: 'natural-white' }

export const MAX_EFFECT_COLORS = 12

export const defaultLampColors: readonly LampColor[] = [warmWhite]
