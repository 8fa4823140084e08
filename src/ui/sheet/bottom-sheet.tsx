import { type ComponentType, type ReactNode, useEffect, useState } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import { loadPatiently } from '../../platform/wait'

export type BottomSheetProps = {
  visible: boolean
  title: string
  subtitle?: string
  /** A fixed message in place of the app's toasts. */
  toastText?: string
  /** For content that may outgrow the screen, with large text or above a keyboard. */
  scrollable?: boolean
  /** Off while a gesture inside the content is under way. */
  scrollEnabled?: boolean
  /** After a close that the user asked for. */
  onClose: () => void
  /** Asked before a close that the user asks for; exactly false keeps the sheet. */
  onRequestClose?: () => unknown
  /** After every close, whoever asked for it. */
  onDismiss?: () => void
  sheetStyle?: StyleProp<ViewStyle>
  contentStyle?: StyleProp<ViewStyle>
  secondary?: SecondarySheet
  children?: ReactNode
}

/** A step above the sheet's content, inside the same window. */
export type SecondarySheet = {
  visible: boolean
  title: string
  subtitle?: string
  onClose: () => void
  sheetStyle?: StyleProp<ViewStyle>
  contentStyle?: StyleProp<ViewStyle>
  content: ReactNode
}

/**
 * Costs a screen nothing until it is first opened. Suspense would wait for a quiet moment, which a screen with moving
 * pictures may never have.
 */
export function BottomSheet(props: BottomSheetProps) {
  const { visible } = props
  const [Window, setWindow] = useState<ComponentType<BottomSheetProps> | null>(null)
  useEffect(() => {
    if (visible) loadWindow().then((code) => setWindow(() => code.BottomSheetWindow))
  }, [visible])

  return Window && <Window {...props} />
}

let windowCode: Promise<typeof import('./bottom-sheet-window')> | null = null

function loadWindow() {
  windowCode ??= loadPatiently(() => import('./bottom-sheet-window'), Number.POSITIVE_INFINITY)
  return windowCode
}
