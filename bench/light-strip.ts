// How long the app itself takes between a command and the radio, and how much it could send over a perfect one.
// Without a real radio in between, all that is measured here is the app's own work.

import type { BleSessionTransport } from '../src/ble'
import { LightCommandQueue } from '../src/device-control/light-ble/command-queue'
import {
  createGetTopologyCommand,
  createPushMusicFeaturesCommand,
  OrvoBleControl,
  OrvoBleFrame,
  OrvoBleFrameStreamDecoder,
} from '../src/light-protocol'
import { measureCommands } from './commands'
import { quantile, tellGoal } from './goals'

const exchanges = 100_000

async function main() {
  // They come sorted, shortest first, as quantile needs them: of 300 delays it takes number 150
  // for the half and number 285 for the 95 %, counted from 0.
  const delaysMs = await measureCommands()
  console.log("From a light's command to the first byte at the radio, in Node.js")
  const half = quantile(delaysMs, 0.5)
  const goal = { goal: 'at most 1 ms', isMet: half <= 1 }
  tellGoal('half of the commands take', `${half.toFixed(2)} ms`, goal)
  console.log(`  95 % within ${quantile(delaysMs, 0.95).toFixed(2)} ms`)
  console.log('Frames a second over a radio that answers at once:')
  console.log(`  ${await framesPerSecond(exchangeRequests)} requests and answers`)
  console.log(`  ${await framesPerSecond(streamMusic)} music frames, which get no answer`)
  process.exit()
}

/**
 * Sends 10,000 exchanges before the clock starts, so that warming up the engine is mostly left
 * out. The sender returns its number of frames, since an answered request counts as two.
 */
async function framesPerSecond(send: (queue: LightCommandQueue, count: number) => Promise<number>) {
  const characteristic = { serviceUuid: '180F', characteristicUuid: '2A19' }
  const queue = new LightCommandQueue(perfectRadio(), characteristic, characteristic)
  await queue.start()
  await send(queue, exchanges / 10)
  const startedAt = performance.now()
  const frames = await send(queue, exchanges)
  const seconds = (performance.now() - startedAt) / 1000
  return Math.round(frames / seconds).toLocaleString('en')
}

/** As many requests at a time as a screen may have under way. */
async function exchangeRequests(queue: LightCommandQueue, count: number) {
  // The count has to be divisible by this: 100,000 makes 12,500 full rounds, but 10 would send 16
  // requests and report only 20 frames.
  const atOnce = 8
  for (let sent = 0; sent < count; sent += atOnce) {
    const answers = Array.from({ length: atOnce }, () =>
      queue.execute((sequence) => createGetTopologyCommand(sequence)),
    )
    await Promise.all(answers)
  }
  return count * 2
}

async function streamMusic(queue: LightCommandQueue, count: number) {
  const levels = { gateOpen: true, volume: 90, bass: 80, mid: 70, high: 60, visualConfidence: 50 }
  for (let index = 0; index < count; index++) {
    // The number wraps after 65,535 back to 0, which happens once in 100,000 frames.
    const frame = { frameSequence: index % 0x10000, visualSequence: 0, ...levels }
    await queue.sendLatestOnly((sequence) => createPushMusicFeaturesCommand(sequence, frame))
  }
  return count
}

/** Takes a frame and has its answer ready before the write has ended. */
function perfectRadio(): BleSessionTransport {
  const decoder = new OrvoBleFrameStreamDecoder()
  let hear = (_: Uint8Array) => {}
  const topology = Uint8Array.of(0, 1, 0, 1, 0, 1, 0, 100, 0, 50, 0, 50, 0, 2, 0)
  return {
    peripheralId: 'strip',
    driverId: 'strip',
    generation: 1,
    isCurrent: () => true,
    isConnected: async () => true,
    signalStrength: async () => null,
    read: async () => new Uint8Array(),
    // Before this, hear does nothing and an answer is lost. Removing the subscription does not
    // silence it; a second one takes the place of the first.
    async subscribe(_, onValue) {
      hear = onValue
      return { remove: async () => {} }
    },
    async write(_, bytes) {
      // Works on a copy, so nothing the decoder keeps can change with the caller's buffer. One
      // write may complete no frame or several.
      for (const { control, sequence, opcode } of decoder.push(Uint8Array.from(bytes))) {
        if ((control & OrvoBleControl.requestAck) === 0) continue
        // The answer carries the request's own sequence and opcode; the payload is the same
        // whatever was asked, so this radio suits only the topology request.
        const answer = { control: OrvoBleControl.responseComplete, sequence, opcode, payload: topology }
        hear(new OrvoBleFrame(answer).encode())
      }
    },
  }
}

void main()
