import type { AudioCapture } from './audio-capture'

export type * from './audio-capture'

export const audioCapture: AudioCapture | null = null
