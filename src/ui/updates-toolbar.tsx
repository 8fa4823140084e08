/*
 * Draws a line with the scope's text and, beside it, a link that asks for a refresh. It keeps no
 * state: the owner does the work in `onRefresh` and passes `isRefreshing` back, which swaps the
 * link's text and marks it busy for screen readers.
 */
import { ArrowsClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowsClockwise'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors } from './theme'

type UpdatesToolbarProps = {
  /** What the updates below are of. */
  scope: string
  isRefreshing?: boolean
  disabled?: boolean
  onRefresh: () => void
}

/** On top of a sheet of updates. */
export function UpdatesToolbar(props: UpdatesToolbarProps) {
  // The default of `disabled` reads `isRefreshing`, so that one has to stand before it. A running
  // refresh thus blocks presses by itself, while an explicit `disabled={false}` keeps the link
  // pressable meanwhile.
  const { scope, isRefreshing = false, disabled = isRefreshing, onRefresh } = props
  const t = useTx()
  return (
    <View style={styles.toolbar}>
      <Text kind="label" style={styles.scope}>
        {scope}
      </Text>
      <Pressable
        role="button"
        aria-label={t('automationUpdates.refresh')}
        aria-busy={isRefreshing}
        disabled={disabled}
        hitSlop={12}
        onPress={onRefresh}
        style={[styles.link, disabled && styles.disabled]}
      >
        <ArrowsClockwiseIcon size={16} color={darkColors.amberText} />
        <Text kind="label" color="amberText" style={styles.shrinking}>
          {t(isRefreshing ? 'sceneExecution.refreshing' : 'automationUpdates.refresh')}
        </Text>
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  // With large text the link goes below.
  toolbar: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12, rowGap: 4 },
  scope: { flexGrow: 1, flexBasis: 140 },
  link: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  shrinking: { flexShrink: 1 },
  disabled: { opacity: 0.42 },
})
