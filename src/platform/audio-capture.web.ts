import type { AudioCapture } from './audio-capture'

export type * from './audio-capture'

const sampleRate = 16_000

// Raw sound: what makes a voice clear takes the beat out of music.
const wanted = { audio: { echoCancellation: false, noiseSuppression: false, autoGainControl: false } }

let microphone: MediaStream | null = null
let context: AudioContext | null = null

export const audioCapture: AudioCapture | null = {
  isPermitted: async () => (await permissionState()) === 'granted',

  async requestPermission() {
    try {
      release(await navigator.mediaDevices.getUserMedia(wanted))
      return 'granted'
    } catch (error) {
      // Without a microphone there is nothing to permit: `start` will tell.
      if (!(error instanceof DOMException) || error.name !== 'NotAllowedError') return 'granted'
      return (await permissionState()) === 'denied' ? 'never_ask_again' : 'denied'
    }
  },

  async start({ onChunk, onError }) {
    const stream = await navigator.mediaDevices.getUserMedia(wanted)
    const ownContext = new AudioContext()
    microphone = stream
    context = ownContext
    try {
      const script = URL.createObjectURL(new Blob([workletScript], { type: 'text/javascript' }))
      await ownContext.audioWorklet.addModule(script).finally(() => URL.revokeObjectURL(script))
      const sampler = new AudioWorkletNode(ownContext, 'sampler', { numberOfOutputs: 0 })
      sampler.port.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
        if (context !== ownContext) return
        onChunk({ bytes: new Uint8Array(data), sampleRate, channels: 1, bitsPerSample: 16 })
      }
      for (const track of stream.getTracks()) {
        track.onended = () => onError({ code: 'capture_interrupted', message: 'microphone removed' })
      }
      ownContext.createMediaStreamSource(stream).connect(sampler)
      await ownContext.resume()
    } catch (error) {
      await stop()
      throw error
    }
  },

  stop,
}

async function stop() {
  const ended = context
  if (microphone) release(microphone)
  microphone = null
  context = null
  await ended?.close()
}

function release(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop()
}

const permissionState = async () =>
  (await navigator.permissions.query({ name: 'microphone' }).catch(() => null))?.state

// Runs beside the page. Each sample it sends is the mean of those that came in during its time, whatever their rate.
const workletScript = `
  const chunkLength = 320
  registerProcessor('sampler', class extends AudioWorkletProcessor {
    chunk = new Int16Array(chunkLength)
    length = 0
    sum = 0
    count = 0
    due = 0
    process([[channel]]) {
      for (const sample of channel ?? []) {
        this.sum += sample
        this.count += 1
        this.due += ${sampleRate} / sampleRate
        if (this.due >= 1) this.take()
      }
      return true
    }
    take() {
      const mean = Math.max(-1, Math.min(1, this.sum / this.count))
      this.chunk[this.length++] = Math.round(mean * 32767)
      this.sum = this.count = 0
      this.due -= 1
      if (this.length < chunkLength) return
      this.port.postMessage(this.chunk.buffer, [this.chunk.buffer])
      this.chunk = new Int16Array(chunkLength)
      this.length = 0
    }
  })`
