// The one short message that the app shows at a time. It keeps no clock: whoever draws the toast clears it when its time is up.

import { type ReactNode, useState } from 'react'
import { createStore } from 'zustand'
import { createStoreContext } from './store-context'

export type ToastVariant = 'success' | 'info' | 'warning' | 'error'

export type ToastAction = { label: string; onPress: () => void }

export type Toast = {
  /** Grows with every toast, so a late timer can tell its own toast from a newer one. */
  id: number
  text: string
  variant: ToastVariant
  durationMs: number
  action: ToastAction | null
}

export type ToastOptions = { variant?: ToastVariant; durationMs?: number; action?: ToastAction }

export type ToastState = {
  toast: Toast | null
  /** Open sheets. While there are any, they show the toast instead of the app behind them. */
  overlayCount: number
  notify(text: string, options?: ToastOptions): void
  /** With an id, only that toast goes. */
  clearToast(id?: number): void
  /** Gives the function that takes the overlay off the count again. */
  mountOverlay(): () => void
}

const durationsMs: Record<ToastVariant, number> = { success: 1900, info: 1900, warning: 5000, error: 5000 }

export const createToastStore = () =>
  createStore<ToastState>()((set, get) => {
    let lastId = 0

    return {
      toast: null,
      overlayCount: 0,
      notify(text, { variant = 'success', durationMs = durationsMs[variant], action = null } = {}) {
        set({ toast: { id: ++lastId, text, variant, durationMs, action } })
      },
      clearToast(id) {
        if (id === undefined || id === get().toast?.id) set({ toast: null })
      },
      mountOverlay() {
        let isMounted = true
        set({ overlayCount: get().overlayCount + 1 })
        return () => {
          if (isMounted) set({ overlayCount: get().overlayCount - 1 })
          isMounted = false
        }
      },
    }
  })

export type ToastStore = ReturnType<typeof createToastStore>

const toasts = createStoreContext<ToastState, ToastStore>('useToast', 'ToastProvider')

export function ToastProvider({ children }: { children?: ReactNode }) {
  const [store] = useState(createToastStore)
  return toasts.provide(store, children)
}

/** For providers that notify without drawing anything. */
export const useToastStore = toasts.useStore

/**
 * Redraws the component with every toast. One that only notifies asks for less:
 * `useToast((toasts) => toasts.notify)`.
 */
export const useToast = toasts.useValues
