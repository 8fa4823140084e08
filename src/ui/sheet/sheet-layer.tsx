/*
 * Draws one sheet: a dimmed backdrop, a pressable area that closes it, and a panel at the bottom
 * with a draggable header. It keeps no open or closed state itself; position, opacity and dimming
 * are animated values from useSheet, and backdrop presses, the accessibility escape and header
 * drags all lead back there. It measures its panel and reports the space taken at the lower edge
 * to useBottomBar.
 */
import { type ReactNode, useState, useSyncExternalStore } from 'react'
import { Animated, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { GestureDetector } from 'react-native-gesture-handler'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../../i18n'
import { Pressable } from '../../platform/views/pressable'
import { AboveKeyboard, softKeyboard } from '../../platform/views/soft-keyboard'
import { useBottomBar } from '../bottom-bars'
import { covered } from '../covered'
import { Text } from '../text'
import { darkColors, radii } from '../theme'
import { useIsUnread } from '../use-is-unread'
import type { useSheet } from './use-sheet'

type SheetLayerProps = {
  /**
   * Has to come from a useSheet call of this layer's own, since two layers with one motion would
   * move together.
   */
  sheet: ReturnType<typeof useSheet>
  backdropColor: string
  title: string
  subtitle?: string
  /**
   * Applied after the panel's own styles, so it can override the bottom padding and even the
   * animated opacity and transform.
   */
  sheetStyle?: StyleProp<ViewStyle>
  /** Another layer lies above: nothing here can be reached. */
  isCovered?: boolean
  children: ReactNode
}

/** A panel at the lower edge, above a backdrop that closes it. */
export function SheetLayer(props: SheetLayerProps) {
  const { sheet, backdropColor, title, subtitle, sheetStyle, isCovered = false, children } = props
  const t = useTx()
  const insets = useSafeAreaInsets()
  // Subscribing renders the layer again when the covered height changes, which keeps the sum below
  // current.
  const keyboardHeight = useSyncExternalStore(softKeyboard.subscribe, softKeyboard.coveredHeight)
  // Stays 0 until the first layout has been measured.
  const [panelHeight, setPanelHeight] = useState(0)
  const isUnread = useIsUnread()
  // A panel 400 high above a keyboard of 300 reports 700. As soon as closing starts it reports 0,
  // without waiting for the animation to end.
  useBottomBar(sheet.isLeaving ? 0 : panelHeight + keyboardHeight)

  // Order matters, as later siblings lie on top. The backdrop takes no touches, and the keyboard
  // wrapper passes on those beside the panel, so they reach the pressable area between the two.
  // Only the header sits in the gesture detector, which leaves vertical drags in the content free
  // for scrolling.
  return (
    // Browsers put the focus on the first thing of a window that takes it, which would be the backdrop.
    <View
      tabIndex={-1}
      onAccessibilityEscape={sheet.requestClose}
      style={styles.layer}
      {...covered(isCovered)}
    >
      <Animated.View
        style={[styles.backdrop, { backgroundColor: backdropColor, opacity: sheet.motion.dim }]}
      />
      <Pressable
        role="button"
        aria-label={t('common.closeSheet')}
        onPress={sheet.requestClose}
        style={styles.outside}
      />
      <AboveKeyboard style={styles.aboveKeyboard}>
        <Animated.View
          onLayout={({ nativeEvent }) => setPanelHeight(nativeEvent.layout.height)}
          style={[
            styles.panel,
            {
              paddingBottom: Math.max(insets.bottom, 18),
              opacity: sheet.motion.opacity,
              transform: [{ translateY: sheet.motion.offset }],
            },
            sheetStyle,
          ]}
        >
          <GestureDetector gesture={sheet.dragGesture}>
            <View style={styles.dragArea}>
              <View style={styles.handleZone}>
                <View style={styles.handle} />
              </View>
              <Text kind="section" role="heading" maxFontSizeMultiplier={1.5} style={styles.centered}>
                {title}
              </Text>
              {subtitle ? (
                <Text kind="detail" style={styles.subtitle}>
                  {subtitle}
                </Text>
              ) : null}
            </View>
          </GestureDetector>
          {children}
        </Animated.View>
      </AboveKeyboard>
      {/* The second half of a double tap was meant for what opened the sheet. */}
      {isUnread && <View style={styles.all} />}
    </View>
  )
}

/**
 * 'box-none' lets a view's children take touches but not the view itself; without it on
 * aboveKeyboard, the full-size wrapper would swallow the taps meant to close the sheet. The panel
 * grows with its content up to 88% of the wrapper's height, then clips.
 */
const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, outlineWidth: 0, pointerEvents: 'box-none' },
  backdrop: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  all: { ...StyleSheet.absoluteFill },
  outside: { ...StyleSheet.absoluteFill, outlineOffset: -6 },
  aboveKeyboard: { ...StyleSheet.absoluteFill, justifyContent: 'flex-end', pointerEvents: 'box-none' },
  panel: {
    maxHeight: '88%',
    marginHorizontal: 8,
    borderWidth: 1,
    borderColor: darkColors.lineStrong,
    borderRadius: radii.lg,
    borderTopLeftRadius: 26,
    borderTopRightRadius: 26,
    overflow: 'hidden',
    backgroundColor: darkColors.ink900,
  },
  dragArea: { paddingHorizontal: 18, paddingBottom: 16 },
  handleZone: { height: 26, alignItems: 'center', justifyContent: 'center' },
  handle: { width: 38, height: 4, borderRadius: 2, backgroundColor: darkColors.line },
  centered: { textAlign: 'center' },
  subtitle: { marginTop: 3, textAlign: 'center' },
})
