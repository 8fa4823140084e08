/*
 * Shows a one-line trigger and the bottom sheet that it opens. Work or trouble replaces the
 * trigger's resting text with the label, and without a resting text the trigger goes while the
 * sheet stays mounted. The sheet's content gets the close function, so a tool can shut the sheet
 * itself.
 */
import { NavigationContext } from '@react-navigation/native'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { ListIcon } from 'phosphor-react-native/src/icons/List'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { type ReactNode, use, useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { BottomSheet, darkColors, Pressable, Text, useSpoken } from '../../../ui'

export type LightEffectToolsProps = {
  /** What the tools work on: the sheet closes when it is another one. */
  scopeKey: string
  /** Of the trigger while there is work or trouble. */
  label: string
  /** Of the sheet; the label, unless given. */
  title?: string
  /** Of the trigger at rest. Without it there is no trigger then. */
  actionLabel?: string
  busy?: boolean
  attention?: boolean
  compact?: boolean
  renderContent: (close: () => void) => ReactNode
}

/** One line that opens a sheet of tools. */
export function LightEffectTools(props: LightEffectToolsProps) {
  const { scopeKey, label, title = label, busy = false, attention = false, compact = false } = props
  // Keeping the key instead of a flag closes the sheet in the very render in which scopeKey
  // changes, with no effect needed: with 'a' stored and 'b' current, isOpen is false.
  const [openFor, setOpenFor] = useState<string | null>(null)
  const isOpen = openFor === scopeKey
  const close = () => setOpenFor(null)
  // Undefined only at rest without an actionLabel, which is what hides the trigger below.
  const text = busy || attention ? label : props.actionLabel
  // The resting text isn't handed on to be spoken; only work or trouble puts the label in here.
  useSpoken(busy || attention ? label : '')

  const navigation = use(NavigationContext)
  // Outside a navigator the context is undefined and no listener is added. Otherwise addListener
  // gives its unsubscribe function, which the effect returns to React as its cleanup.
  useEffect(() => navigation?.addListener('blur', () => setOpenFor(null)), [navigation])

  return (
    <>
      {text !== undefined && (
        <Pressable
          role="button"
          aria-label={text}
          aria-expanded={isOpen}
          aria-busy={busy}
          hitSlop={compact ? 8 : undefined}
          onPress={() => setOpenFor(scopeKey)}
          style={[styles.trigger, !compact && styles.tall]}
        >
          <TriggerIcon busy={busy} attention={attention} />
          <View role="status" style={styles.label}>
            <Text kind="label" color={attention ? 'amberText' : 'mutedStrong'}>
              {text}
            </Text>
          </View>
          <CaretRightIcon size={13} color={attention ? darkColors.amberText : darkColors.muted} />
        </Pressable>
      )}
      <BottomSheet visible={isOpen} scrollable title={title} onClose={close}>
        <Content render={props.renderContent} close={close} />
      </BottomSheet>
    </>
  )
}

function TriggerIcon({ busy, attention }: { busy: boolean; attention: boolean }) {
  // Trouble wins over work: with both flags set the warning is drawn, though aria-busy on the
  // trigger still tells of the work.
  if (attention) return <WarningCircleIcon size={16} color={darkColors.amberText} />
  if (!busy) return <ListIcon size={16} color={darkColors.mutedStrong} />
  // The box is as large as the icons, 16 by 16, so the text beside it doesn't move when the
  // spinner takes their place.
  return (
    <View style={styles.spinner}>
      <ActivityIndicator size="small" color={darkColors.mutedStrong} style={styles.small} />
    </View>
  )
}

/** Drawn only while the sheet is there. */
const Content = ({ render, close }: { render: (close: () => void) => ReactNode; close: () => void }) =>
  render(close)

const styles = StyleSheet.create({
  trigger: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 7,
    maxWidth: '100%',
    minHeight: 28,
  },
  tall: { minHeight: 44 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  label: { flexShrink: 1 },
})
