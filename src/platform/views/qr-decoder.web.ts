import { useEffect, useState } from 'react'
// Its address only: the program itself is loaded with the decoder.
import program from 'zxing-wasm/reader/zxing_reader.wasm'
import type { UseQrDecoder } from './qr-decoder'

export type * from './qr-decoder'

export const useQrDecoder: UseQrDecoder = () => {
  const [isReady, setIsReady] = useState(false)

  useEffect(() => {
    decoder ??= provideDecoder()
    // Without a decoder the camera's picture still shows, and the code's number can be typed.
    decoder.then(
      () => setIsReady(true),
      () => {
        decoder = null
      },
    )
  }, [])

  return isReady
}

let decoder: Promise<void> | null = null

type BrowserDecoder = { getSupportedFormats(): Promise<readonly string[]> }

/** The camera's view uses the browser's own decoder. Many browsers have none, or one that knows no QR codes. */
async function provideDecoder() {
  const place = globalThis as { BarcodeDetector?: BrowserDecoder }
  const formats = await place.BarcodeDetector?.getSupportedFormats()
  if (formats?.includes('qr_code')) return

  const { BarcodeDetector, prepareZXingModule } = await import('barcode-detector/ponyfill')
  // Left to itself, it loads its program from a foreign server.
  prepareZXingModule({ overrides: { locateFile: () => program } })
  place.BarcodeDetector = BarcodeDetector
}
