/*
 * Produces the files that Chromium plays as its pretended camera and microphone: a YUV4MPEG2 film
 * of a QR code and a WAV file with a sine tone. Both are put together byte by byte in memory,
 * header first, and written in one go. The sizes in each header must therefore agree with the data
 * behind it.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer'

const writer = 'node_modules/zxing-wasm/dist/writer/zxing_writer.wasm'
const width = 640
const height = 480
const moduleLength = 10

/** Films a QR code on white paper, as Chromium's pretended camera plays it. */
export async function filmQrCode(text: string, file: string) {
  // The path is relative to the working directory, so this has to run from the project's root.
  // Handing over the bytes before writeBarcode spares the library from fetching its WebAssembly
  // itself.
  const wasmBinary = new Uint8Array(await readFile(writer)).buffer
  prepareZXingModule({ overrides: { wasmBinary } })
  const { symbol } = await writeBarcode(text, { format: 'QRCode' })

  // Centres the symbol: one 21 modules wide covers 210 pixels and starts at column 215.
  const left = Math.floor((width - symbol.width * moduleLength) / 2)
  const top = Math.floor((height - symbol.height * moduleLength) / 2)
  // In video range 235 is white and 16 is black, so only dark modules need painting.
  const brightness = Buffer.alloc(width * height, 235)
  for (const [index, isWhite] of symbol.data.entries()) {
    if (isWhite) continue
    // With 21 modules a row, index 22 is the second module of the second row.
    const column = left + (index % symbol.width) * moduleLength
    const row = top + Math.floor(index / symbol.width) * moduleLength
    for (let line = row; line < row + moduleLength; line++) {
      brightness.fill(16, line * width + column, line * width + column + moduleLength)
    }
  }
  // 4:2:0 keeps two colour planes of a quarter size each, together half the pixel count. 128 is
  // neutral, which leaves the picture grey.
  const colours = Buffer.alloc((width * height) / 2, 128)
  const frame = Buffer.concat([Buffer.from('FRAME\n'), brightness, colours])
  const header = Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420jpeg\n`)
  await writeFile(file, Buffer.concat([header, frame, frame]))
}

/** Records one second of a tone, as Chromium's pretended microphone hears it. */
export async function recordTone(frequency: number, file: string) {
  const sampleRate = 48_000
  const header = Buffer.alloc(44)
  header.write('RIFF')
  // Counts what follows this field: 36 further header bytes and 96,000 bytes of 16-bit samples,
  // 96,036 in all.
  header.writeUInt32LE(36 + sampleRate * 2, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(sampleRate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(sampleRate * 2, 40)
  // At 1,000 Hz one wave takes 48 samples. The peak of 12,000 stays well inside the 16-bit range.
  const samples = Int16Array.from({ length: sampleRate }, (_, index) =>
    Math.round(12_000 * Math.sin((2 * Math.PI * frequency * index) / sampleRate)),
  )
  await writeFile(file, Buffer.concat([header, Buffer.from(samples.buffer)]))
}
