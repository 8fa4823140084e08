/*
 * Provides the app's labelled button and its round icon button, both built on the shared
 * Pressable. Each picks a set of colours from a table by name, hands the icon and label colours to
 * its content and spreads the rest onto the surface. The caller's own style is applied last and so
 * wins. The labelled button can also be running, or refuse with a reason.
 */
import { ActivityIndicator, type PressableStateCallbackType, StyleSheet, View } from 'react-native'
import { useToast } from '../state/toast'
import type { Icon } from './icons'
import { Pressable, type PressableProps } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'
import { useIsUnread } from './use-is-unread'

type PrimaryButtonProps = Omit<PressableProps, 'children'> & {
  label: string
  icon?: Icon
  /**
   * Names an entry of the kinds table, so a new entry there can be used here at once.
   */
  kind?: keyof typeof kinds
  /** Its work is on the way: the label says so, and it can't be pressed again. */
  isRunning?: boolean
  /** What has to be done before. The button is grey, but whoever comes to it hears this, and a press tells it to everyone. */
  whyNot?: string | false | null
}

/**
 * The order of the spreads matters: the caller's props come after the role, and the refusal after
 * them, so that its onPress replaces the caller's. With a whyNot the button isn't really disabled,
 * even if the caller says so, since a disabled one couldn't take the press that shows the reason.
 * Running beats both: no press gets through and the button isn't dimmed.
 */
export function PrimaryButton({
  label,
  icon: ButtonIcon,
  kind = 'primary',
  isRunning = false,
  whyNot,
  style,
  ...press
}: PrimaryButtonProps) {
  // Running replaces the kind altogether, so a "danger" button loses its red while it works.
  const { labelColor, iconColor, ...surface } = isRunning ? runningKind : kinds[kind]
  const notify = useToast((toasts) => toasts.notify)
  // While this is true the button lets touches pass, through pointerEvents "none" in its style.
  const isUnread = useIsUnread()
  // Null, false or an empty string spreads to nothing, and the caller's onPress stays.
  const refusal = whyNot && {
    'aria-disabled': true,
    accessibilityHint: whyNot,
    onPress: () => notify(whyNot, { variant: 'info' }),
  }

  return (
    <Pressable
      role="button"
      {...press}
      {...refusal}
      aria-busy={isRunning}
      disabled={(press.disabled && !whyNot) || isRunning}
      style={(state) => [
        styles.primary,
        surface,
        (press.disabled || whyNot) && !isRunning && styles.disabled,
        isUnread && styles.unread,
        styleIn(state, style),
      ]}
    >
      {isRunning ? (
        <View style={styles.spinner}>
          <ActivityIndicator size="small" color={iconColor} />
        </View>
      ) : (
        ButtonIcon && <ButtonIcon size={19} color={iconColor} />
      )}
      <Text kind="name" maxFontSizeMultiplier={1.6} style={[styles.label, { color: labelColor }]}>
        {label}
      </Text>
    </Pressable>
  )
}

type IconButtonProps = Omit<PressableProps, 'children'> & {
  icon: Icon
  size?: number
  diameter?: number
  variant?: keyof typeof variants
}

/**
 * Small buttons get a touch area beyond their edge: a diameter of 42 adds (44 - 42) / 2 = 1 on
 * each side, 30 adds 7, and 44 or more adds none. The caller's props come later and can replace
 * that.
 */
export function IconButton(props: IconButtonProps) {
  const { icon: ButtonIcon, size = 22, diameter = 42, variant = 'glass', style, ...press } = props
  const { color, ...surface } = variants[variant]

  return (
    <Pressable
      role="button"
      hitSlop={Math.max(0, (smallestTouchTarget - diameter) / 2)}
      {...press}
      style={(state) => [
        styles.round,
        { width: diameter, height: diameter, borderRadius: diameter / 2 },
        surface,
        styleIn(state, style),
      ]}
    >
      <ButtonIcon size={size} color={color} />
    </Pressable>
  )
}

/**
 * Pressable takes a style or a function of the press state; this resolves both, so they fit into a
 * style list.
 */
const styleIn = (state: PressableStateCallbackType, style: PressableProps['style']) =>
  typeof style === 'function' ? style(state) : style

const smallestTouchTarget = 44

const kinds = {
  primary: {
    backgroundColor: '#D4A65D',
    borderColor: '#D4A65D',
    labelColor: '#17140F',
    iconColor: darkColors.ink950,
  },
  secondary: {
    backgroundColor: darkColors.card,
    borderColor: 'rgba(222,179,101,0.42)',
    labelColor: darkColors.amberBright,
    iconColor: darkColors.amberBright,
  },
  danger: {
    backgroundColor: darkColors.dangerSoft,
    borderColor: 'rgba(217,111,102,0.42)',
    labelColor: darkColors.danger,
    iconColor: darkColors.danger,
  },
}

/**
 * Has the same fields as an entry of kinds, because PrimaryButton takes either one apart in the
 * same way.
 */
const runningKind = {
  backgroundColor: darkColors.amberSoft,
  borderColor: 'rgba(222,179,101,0.26)',
  labelColor: darkColors.amberBright,
  iconColor: darkColors.amberBright,
}

/**
 * Here color is the icon's; all other fields go to the button's surface.
 */
const variants = {
  glass: {
    borderWidth: 1,
    borderColor: darkColors.line,
    backgroundColor: 'rgba(17,26,33,0.72)',
    color: darkColors.text,
  },
  plain: { color: darkColors.text },
  amber: {
    borderWidth: 1,
    borderColor: 'rgba(222,179,101,0.26)',
    backgroundColor: darkColors.amberSoft,
    color: darkColors.amberBright,
  },
  danger: { backgroundColor: darkColors.dangerSoft, color: darkColors.danger },
}

const styles = StyleSheet.create({
  primary: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 9,
    maxWidth: '100%',
    minHeight: 49,
    paddingVertical: 8,
    paddingHorizontal: 16,
    borderWidth: 1,
    borderRadius: radii.md,
  },
  label: { flexShrink: 1, textAlign: 'center' },
  spinner: { width: 19, height: 19, alignItems: 'center', justifyContent: 'center' },
  round: { alignItems: 'center', justifyContent: 'center' },
  disabled: { opacity: 0.42 },
  unread: { pointerEvents: 'none' },
})
