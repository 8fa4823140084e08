import { type ReactNode, useEffect, useState } from 'react'
import { I18nextProvider } from 'react-i18next'
import { bootstrapI18n, i18n } from '../i18n'
import { ToastProvider } from '../state/toast'

/** Draws nothing until the app has its language, so no text is ever looked up too early. */
export function AppProviders({ children }: { children: ReactNode }) {
  const [isReady, setIsReady] = useState(i18n.isInitialized)

  useEffect(() => {
    if (!i18n.isInitialized) startTranslator().then(() => setIsReady(true))
  }, [])

  if (!isReady) return null
  return (
    <I18nextProvider i18n={i18n}>
      <ToastProvider>{children}</ToastProvider>
    </I18nextProvider>
  )
}

async function startTranslator() {
  try {
    await bootstrapI18n()
  } catch {
    // The stored choice can't be read now: the phone's own language is better than an empty screen.
    await bootstrapI18n({ storage: noStoredLanguage })
  }
}

const noStoredLanguage = { getItem: async () => null, setItem: async () => {} }
