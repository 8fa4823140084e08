import { type ReactNode, useEffect } from 'react'
import { Modal, ScrollView, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { useToast } from '../../state/toast'
import { ToastBanner, ToastHostLayer } from '../toast-host'
import { SheetLayer } from './sheet-layer'
import { useSheet } from './use-sheet'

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

export function BottomSheet(props: BottomSheetProps) {
  const { visible, title, subtitle, toastText, sheetStyle, secondary } = props
  const { onClose, onRequestClose, onDismiss } = props
  const sheet = useSheet({ visible, lowestDim: 0.24, onClose, onRequestClose, onDismiss })
  const mountOverlay = useToast((toasts) => toasts.mountOverlay)

  useEffect(() => {
    if (sheet.isMounted) return mountOverlay()
  }, [sheet.isMounted, mountOverlay])

  if (!sheet.isMounted) return null

  const goBack = () => (secondary?.visible ? secondary.onClose() : sheet.requestClose())

  return (
    <Modal
      transparent
      animationType="none"
      statusBarTranslucent
      navigationBarTranslucent
      onRequestClose={goBack}
      aria-label={title}
    >
      <GestureHandlerRootView style={styles.window}>
        <SheetLayer
          sheet={sheet}
          backdropColor="rgba(1,4,8,0.70)"
          title={title}
          subtitle={subtitle}
          sheetStyle={sheetStyle}
          isCovered={secondary?.visible}
        >
          <SheetContent {...props} />
        </SheetLayer>
        {secondary && <SecondaryBottomSheetLayer {...secondary} />}
        {toastText ? <ToastBanner overlay text={toastText} /> : <ToastHostLayer overlay />}
      </GestureHandlerRootView>
    </Modal>
  )
}

export function SecondaryBottomSheetLayer(props: SecondarySheet) {
  const { visible, title, subtitle, onClose, sheetStyle, contentStyle, content } = props
  const sheet = useSheet({ visible, lowestDim: 0.16, onClose })
  if (!sheet.isMounted) return null

  return (
    <SheetLayer
      sheet={sheet}
      backdropColor="rgba(1,4,8,0.46)"
      title={title}
      subtitle={subtitle}
      sheetStyle={sheetStyle}
    >
      <View style={[styles.content, contentStyle]}>{content}</View>
    </SheetLayer>
  )
}

function SheetContent({
  scrollable = false,
  scrollEnabled = true,
  contentStyle,
  children,
}: BottomSheetProps) {
  if (!scrollable) return <View style={[styles.content, styles.plain, contentStyle]}>{children}</View>

  return (
    <ScrollView
      scrollEnabled={scrollEnabled}
      automaticallyAdjustKeyboardInsets={false}
      keyboardDismissMode="none"
      keyboardShouldPersistTaps="handled"
      nestedScrollEnabled
      showsVerticalScrollIndicator={false}
      style={styles.scrollArea}
      contentContainerStyle={[styles.content, contentStyle]}
    >
      {children}
    </ScrollView>
  )
}

const styles = StyleSheet.create({
  window: { flex: 1 },
  scrollArea: { flexGrow: 0, flexShrink: 1 },
  content: { gap: 12, paddingHorizontal: 18 },
  plain: { flexShrink: 1 },
})
