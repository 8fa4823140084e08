import { type ReactNode, useEffect, useState } from 'react'
import { I18nextProvider } from 'react-i18next'
import { bootstrapI18n, i18n, loadOtherLanguages } from '../i18n'
import { CorvaneProvider } from '../state/account'
import { ToastProvider } from '../state/toast'

// The first picture comes before them, also on a slow phone.
const otherLanguagesAfterMs = 2000

/**
 * What the sign-in form needs; the garden's providers follow in `garden-providers.tsx`. Draws nothing until the app has its
 * language, so no text is ever looked up too early.
 */
export function AppProviders({ children }: { children: ReactNode }) {
  const [isReady, setIsReady] = useState(i18n.isInitialized)

  useEffect(() => {
    if (!i18n.isInitialized) startTranslator().then(() => setIsReady(true))
  }, [])

  useEffect(() => {
    if (!isReady) return
    const timer = setTimeout(() => void loadOtherLanguages().catch(() => {}), otherLanguagesAfterMs)
    return () => clearTimeout(timer)
  }, [isReady])

  if (!isReady) return null
  return (
    <I18nextProvider i18n={i18n}>
      <CorvaneProvider>
        <ToastProvider>{children}</ToastProvider>
      </CorvaneProvider>
    </I18nextProvider>
  )
}

export async function startTranslator() {
  try {
    await bootstrapI18n()
  } catch {
    // The stored choice can't be read now: the phone's own language is better than an empty screen.
    await bootstrapI18n({ storage: noStoredLanguage })
  }
}

const noStoredLanguage = { getItem: async () => null, setItem: async () => {} }
