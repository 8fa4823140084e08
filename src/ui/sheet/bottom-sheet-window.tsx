/*
 * Shows a bottom sheet in a native modal window, with an optional second sheet stacked inside the
 * same window. Each layer has its own useSheet state, which keeps it mounted until its closing
 * animation ends. The back button goes to the second sheet first, and toasts are drawn in here too
 * while the window is up.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { Modal, ScrollView, StyleSheet, View } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { backButton } from '../../platform/back-button'
import { useReturnedFocus } from '../../platform/views/returned-focus'
import { useFieldInSight } from '../../platform/views/soft-keyboard'
import { useToast } from '../../state/toast'
import { ToastBanner, ToastHostLayer } from '../toast-host'
import type { BottomSheetProps, SecondarySheet } from './bottom-sheet'
import { LateTapCatcher } from './late-taps'
import { SheetLayer } from './sheet-layer'
import { useSheet } from './use-sheet'

export function BottomSheetWindow(props: BottomSheetProps) {
  const { visible, title, subtitle, toastText, sheetStyle, secondary } = props
  const { onClose, onRequestClose, onDismiss } = props
  const sheet = useSheet({ visible, lowestDim: 0.24, onClose, onRequestClose, onDismiss })
  const mountOverlay = useToast((toasts) => toasts.mountOverlay)
  useReturnedFocus(sheet.isMounted)

  // What mountOverlay returns becomes the effect's cleanup, so it runs when the sheet is hidden or
  // removed.
  useEffect(() => {
    if (sheet.isMounted) return mountOverlay()
  }, [sheet.isMounted, mountOverlay])

  // This tells the second sheet's owner directly. When the owner then sets visible to false, that
  // close counts as the caller's, so onClose isn't called twice.
  const goBack = () => (secondary?.visible ? secondary.onClose() : sheet.requestClose())
  // The handler below is registered once per mounting, yet through this it sees the newest
  // `secondary` and callbacks.
  const onBackButton = useEffectEvent(goBack)
  const { isMounted, motion } = sheet
  useEffect(() => {
    // Depth is a function because it changes while registered: 1 while the sheet is open, 0 once
    // it is on its way out.
    if (isMounted) return backButton.add({ depth: () => Number(motion.isOpen), goBack: () => onBackButton() })
  }, [isMounted, motion])

  // Must stay below the hooks, which have to run in every render.
  if (!isMounted) return null

  // The modal's own animation is off because SheetMotion moves the panel. Later siblings lie on
  // top: the second sheet covers the first, the tap catcher covers both, and toasts come last.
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
        <LateTapCatcher />
        {toastText ? <ToastBanner text={toastText} /> : <ToastHostLayer overlay />}
      </GestureHandlerRootView>
    </Modal>
  )
}

export function SecondaryBottomSheetLayer(props: SecondarySheet) {
  const { visible, title, subtitle, onClose, sheetStyle, contentStyle, content } = props
  // Without onRequestClose, nothing can refuse a close that the user asks for here.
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
  title,
  scrollable = false,
  scrollEnabled = true,
  contentStyle,
  children,
}: BottomSheetProps) {
  const area = useRef<ScrollView>(null)
  const fieldInSight = useFieldInSight(area)

  // The next step begins at its top, however far down the last one was left.
  // biome-ignore lint/correctness/useExhaustiveDependencies(title): each step has a title of its own.
  useEffect(() => area.current?.scrollTo({ y: 0, animated: false }), [title])

  // The ref stays empty in this case, so the scroll to the top above does nothing.
  if (!scrollable) return <View style={[styles.content, styles.plain, contentStyle]}>{children}</View>

  return (
    <ScrollView
      ref={area}
      {...fieldInSight}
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
