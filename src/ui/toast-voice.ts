import { useEffect, useState } from 'react'
import { screenReader } from '../platform/views/screen-reader'
import type { Toast } from '../state/toast'

/** Many a sheet closes with its message. Begun there, it would be cut short. */
const closingMs = 400

const said = new WeakSet<Toast>()

/**
 * What screen readers do with a toast in this window. Sheets that open and close take it into other windows, and it's said
 * once, by the one that keeps it.
 */
export function useToastVoice(toast: Toast | null, isInSheet: boolean): 'waits' | 'speaks' | 'silent' {
  // The one that is being said here.
  const [ownToast, setOwnToast] = useState<Toast | null>(null)

  useEffect(() => {
    if (!toast || said.has(toast)) return
    const timer = setTimeout(
      () => {
        said.add(toast)
        setOwnToast(toast)
        if (!screenReader.watchesLiveRegions) screenReader.announce(toast.text)
      },
      isInSheet ? closingMs : 0,
    )
    return () => {
      clearTimeout(timer)
      setOwnToast(null)
    }
  }, [toast, isInSheet])

  if (toast && toast !== ownToast && said.has(toast)) return 'silent'
  return isInSheet && toast !== ownToast ? 'waits' : 'speaks'
}
