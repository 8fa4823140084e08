/*
 * Shows the current toast at the lower end of a window, above bars and keyboard, and sees to its
 * time and its voice. The toast comes from shared state; a layer decides whether it is the one to
 * show it, starts the timer that clears it, and asks the voice hook how screen readers should meet
 * it. A banner uses the same band and body for a text given by its parent, without shared state or
 * timer.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { InfoIcon } from 'phosphor-react-native/src/icons/Info'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { type ReactNode, useEffect, useSyncExternalStore } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { screenReader } from '../platform/views/screen-reader'
import { softKeyboard } from '../platform/views/soft-keyboard'
import { type Toast, type ToastAction, useToast } from '../state/toast'
import { useBottomBarHeight } from './bottom-bars'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'
import { startToastTimer } from './toast-timing'
import { useToastVoice } from './toast-voice'

/** Shows the app's toasts above every screen. Open sheets take them over into their own windows. */
export const ToastHost = () => <ToastHostLayer />

/**
 * The body is keyed by the toast's id, so a new toast mounts afresh instead of changing the old
 * one.
 */
export function ToastHostLayer({ overlay = false }: { overlay?: boolean }) {
  const { toast, clearToast, overlayCount } = useToast()
  // While overlayCount is above 0 the app's own layer shows nothing and leaves the toast to layers
  // with overlay set, which ignore the count.
  const shown = overlay || overlayCount === 0 ? toast : null
  // "silent" turns the band's live region off, "waits" hides the body from screen readers for the
  // moment, and "speaks" does neither.
  const voice = useToastVoice(shown, overlay)

  useEffect(() => {
    // The returned function is the effect's cleanup, so a replaced toast or an unmounted layer
    // calls its timer off. The time already spent is kept by the toast object itself: pass the
    // same object on, since a copy would begin anew.
    if (shown) return startToastTimer(shown, () => clearToast(shown.id))
  }, [shown, clearToast])

  // The band stays: a screen reader speaks only what changes inside a region that it already knows.
  return (
    <ToastBand isSilent={voice === 'silent'}>
      {shown && (
        <ToastBody
          key={shown.id}
          {...shown}
          isHidden={voice === 'waits'}
          onDismiss={() => clearToast(shown.id)}
        />
      )}
    </ToastBand>
  )
}

type ToastBannerProps = {
  text: string
  variant?: Toast['variant']
  action?: ToastAction | null
  onDismiss?: () => void
}

/**
 * Nothing here ends the banner: it stays until its parent stops rendering it.
 */
export function ToastBanner(props: ToastBannerProps) {
  useEffect(() => {
    // Where live regions are watched, the polite band already speaks the text, and announcing it
    // too would say it twice.
    if (!screenReader.watchesLiveRegions) screenReader.announce(props.text)
  }, [props.text])
  return (
    <ToastBand>
      <ToastBody {...props} />
    </ToastBand>
  )
}

function ToastBand({ isSilent = false, children }: { isSilent?: boolean; children: ReactNode }) {
  const insets = useSafeAreaInsets()
  const keyboardHeight = useSyncExternalStore(softKeyboard.subscribe, softKeyboard.coveredHeight)
  const barHeight = useBottomBarHeight()
  // The largest need wins; they are not added up. With an inset of 34, a bar of 77 and no keyboard
  // it is max(58, 89, 16) = 89; a keyboard of 300 makes it 316.
  const height = Math.max(insets.bottom + 24, barHeight + 12, keyboardHeight + 16)

  return (
    <View aria-live={isSilent ? 'off' : 'polite'} style={[styles.band, { top: insets.top + 8 }]}>
      {children}
      <View style={[styles.below, { height }]} />
    </View>
  )
}

type ToastBodyProps = ToastBannerProps & {
  /** From screen readers. */
  isHidden?: boolean
}

function ToastBody({ text, variant = 'success', action = null, isHidden, onDismiss }: ToastBodyProps) {
  // What is left after Icon and color, the background and the border colour, goes into the box's
  // style. A variant without a look of its own gets otherLook.
  const { Icon, color, ...body } = looks[variant] ?? otherLook

  function act() {
    // Dismissing comes first, so that a toast raised by the action follows the dismissal of this
    // one.
    onDismiss?.()
    action?.onPress()
  }

  return (
    <View aria-hidden={isHidden} style={[styles.body, action && styles.withAction, body]}>
      <View style={[styles.message, action && styles.besideAction]}>
        <Icon size={17} weight="bold" color={color} />
        <Text isStrong color="text" style={styles.shrinking}>
          {text}
        </Text>
      </View>
      {action && (
        <Pressable
          role="button"
          onPress={act}
          hitSlop={{ top: 6, bottom: 6, right: 8 }}
          style={styles.action}
        >
          <Text kind="label" isStrong color="amberBright">
            {action.label}
          </Text>
        </Pressable>
      )}
    </View>
  )
}

const otherLook = {
  Icon: WarningCircleIcon,
  color: darkColors.amberBright,
  backgroundColor: 'rgba(25,33,40,0.98)',
  borderColor: darkColors.line,
}

const amberLook = {
  color: darkColors.amberBright,
  backgroundColor: 'rgba(55,45,33,0.98)',
  borderColor: 'rgba(222,179,101,0.34)',
}

const looks = {
  success: { ...amberLook, Icon: CheckIcon },
  info: {
    Icon: InfoIcon,
    color: darkColors.blueBright,
    backgroundColor: 'rgba(28,42,54,0.98)',
    borderColor: 'rgba(120,161,196,0.34)',
  },
  warning: { ...amberLook, Icon: WarningCircleIcon },
  error: {
    Icon: WarningCircleIcon,
    color: darkColors.danger,
    backgroundColor: 'rgba(52,31,31,0.98)',
    borderColor: 'rgba(229,154,141,0.38)',
  },
}

/**
 * The band spans the window down to its lower edge, so box-none has to let touches beside the
 * toast through to the screen. The action's negative margins make its 32 count as 18, less than a
 * text line of 20, so it doesn't make a one-line toast higher.
 */
const styles = StyleSheet.create({
  band: {
    position: 'absolute',
    left: 18,
    right: 18,
    bottom: 0,
    zIndex: 100,
    elevation: 100,
    justifyContent: 'flex-end',
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  // Above a sheet as high as the screen a long message needs some of this room.
  below: { flexShrink: 1, pointerEvents: 'none' },
  body: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    maxWidth: 360,
    minHeight: 42,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: radii.lg,
    pointerEvents: 'box-none',
  },
  // An action that finds no room beside the text goes below it.
  withAction: { width: '100%', flexWrap: 'wrap' },
  besideAction: { flexGrow: 1, flexBasis: 150 },
  message: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 9, pointerEvents: 'none' },
  shrinking: { flexShrink: 1 },
  action: {
    minHeight: 32,
    justifyContent: 'center',
    marginVertical: -7,
    marginLeft: 'auto',
    marginRight: -6,
    paddingHorizontal: 6,
    borderRadius: radii.sm,
  },
})
