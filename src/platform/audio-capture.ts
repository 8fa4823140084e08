import { type NativeModule, requireOptionalNativeModule } from 'expo'
import { decodeBase64 } from './base64'
import { androidPermissions } from './permissions/android-permissions'
import type { PermissionAnswer } from './permissions/permission'
import { askForPermission } from './permissions/permission-line'
import { system } from './system'
import { withoutWavHeader } from './wav-header'

/** Little-endian samples, with the format that they really have. */
export type AudioChunk = { bytes: Uint8Array; sampleRate: number; channels: number; bitsPerSample: number }

export type AudioListener = {
  onChunk(chunk: AudioChunk): void
  /** Something keeps the microphone from being heard, such as a phone call. */
  onError(error: { code: string; message: string }): void
}

/**
 * The phone's microphone: 16,000 Hz, one channel, 16 bits. The screen stays on while it listens, because a phone that
 * falls asleep takes the microphone away.
 */
export type AudioCapture = {
  isPermitted(): Promise<boolean>
  requestPermission(): Promise<PermissionAnswer>
  /** Completes when sound comes in. Needs the permission. */
  start(listener: AudioListener): Promise<void>
  /** Completes when the microphone is free again; nothing is heard afterwards. */
  stop(): Promise<void>
}

type RecorderEvents = {
  AudioData(event: { encoded?: string }): void
  onRecordingInterrupted(event: { reason: string; isPaused: boolean }): void
  error(event: { message: string }): void
}

declare class Recorder extends NativeModule<RecorderEvents> {
  startRecording(options: object): Promise<{ sampleRate: number; channels: number; bitDepth: number }>
  stopRecording(): Promise<unknown>
  getAvailableInputDevices(options: object): Promise<unknown>
  getPermissionsAsync(): Promise<{ granted: boolean }>
  requestPermissionsAsync(): Promise<{ granted: boolean }>
}

/** Comes with Expo itself. */
declare class KeepAwake extends NativeModule {
  activate(tag: string): Promise<unknown>
  deactivate(tag: string): Promise<unknown>
}

const options = {
  sampleRate: 16_000,
  channels: 1,
  encoding: 'pcm_16bit',
  interval: 20,
  bufferDurationSeconds: 0.02,
  output: { primary: { enabled: false }, compressed: { enabled: false } },
  // The music that the lights dance to may come from this very phone, and must go on as loud as before. An iPhone turns it
  // down for a recorder that keeps the screen on by itself.
  keepAwake: false,
  android: { audioFocusStrategy: 'none' },
  ios: {
    audioSession: {
      category: 'PlayAndRecord',
      mode: 'Default',
      categoryOptions: ['MixWithOthers', 'DefaultToSpeaker', 'AllowBluetoothA2DP'],
    },
  },
}

const recordAudio = 'android.permission.RECORD_AUDIO'

const recorder = requireOptionalNativeModule<Recorder>('AudioStudio')
const screen = requireOptionalNativeModule<KeepAwake>('ExpoKeepAwake')
const screenTag = 'microphone'

/** null where there is no microphone to listen to. */
export const audioCapture: AudioCapture | null = recorder && createAudioCapture(recorder)

function createAudioCapture(recorder: Recorder): AudioCapture {
  let subscriptions: { remove(): void }[] = []
  function stopListening() {
    for (const subscription of subscriptions) subscription.remove()
    subscriptions = []
  }

  return {
    ...permissionsFor(recorder),

    async start({ onChunk, onError }) {
      stopListening()
      let format = { sampleRate: 16_000, channels: 1, bitsPerSample: 16 }
      subscriptions = [
        recorder.addListener('AudioData', ({ encoded }) => {
          if (encoded) onChunk({ bytes: withoutWavHeader(decodeBase64(encoded)), ...format })
        }),
        recorder.addListener('onRecordingInterrupted', ({ reason, isPaused }) => {
          if (isPaused) onError({ code: 'capture_interrupted', message: reason })
        }),
        recorder.addListener('error', ({ message }) => onError({ code: 'capture_error', message })),
      ]
      try {
        if (system.platform === 'ios') await joinOtherSounds(recorder)
        const { sampleRate, channels, bitDepth } = await recorder.startRecording(options)
        format = { sampleRate, channels, bitsPerSample: bitDepth }
      } catch (error) {
        stopListening()
        throw error
      }
      screen?.activate(screenTag).catch(() => {})
    },

    async stop() {
      stopListening()
      screen?.deactivate(screenTag).catch(() => {})
      await recorder.stopRecording()
    },
  }
}

/** The first recording would silence the iPhone's music. Whoever asks for its microphones is let in beside it. */
const joinOtherSounds = (recorder: Recorder) => recorder.getAvailableInputDevices({}).catch(() => {})

/** The recorder itself would ask Android for more than the microphone, and doesn't know a refusal for good on iPhones. */
function permissionsFor(recorder: Recorder): Pick<AudioCapture, 'isPermitted' | 'requestPermission'> {
  if (system.platform === 'android') {
    return {
      isPermitted: () => androidPermissions.isGranted(recordAudio),
      requestPermission: async () =>
        (await androidPermissions.request([recordAudio]))[recordAudio] ?? 'denied',
    }
  }
  return {
    isPermitted: async () => (await recorder.getPermissionsAsync()).granted,
    async requestPermission() {
      const { granted } = await askForPermission('microphone', () => recorder.requestPermissionsAsync())
      return granted ? 'granted' : 'never_ask_again'
    },
  }
}
