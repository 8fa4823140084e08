/*
 * Lays out the card that scenes and groups share: something at the left, the name with its star,
 * the texts, and one control. The card, the star and the control each take their own press. The
 * caller supplies the control and what a press on the card does, while the star reads and writes
 * the favorites by itself through the shortcut key.
 */
import { StarIcon } from 'phosphor-react-native/src/icons/Star'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { cardReading } from '../../platform/views/card-reading'
import { useErrorFeedback } from '../../state/error-feedback'
import { useHomeShortcutFavorites } from '../../state/home-shortcut-favorites'
import { darkColors, GlassCard, Pressable, Text } from '../../ui'

type FavoriteCardProps = StarProps & {
  /** At the left: a picture or an icon. */
  side: ReactNode
  isLit?: boolean
  detail: string
  /**
   * One line unless the caller asks for more; longer text is cut.
   */
  detailLines?: number
  /**
   * Null, undefined and an empty text all leave the line out.
   */
  status?: string | null
  /** Its one button. */
  control: ReactNode
  onPress: () => void
}

/** A scene or a group, with the star that puts it on the home tab. */
export function FavoriteCard(props: FavoriteCardProps) {
  const { side, isLit, name, detail, detailLines = 1, status, control, onPress } = props
  return (
    <GlassCard flat holdsControls isLit={isLit} onPress={onPress} style={styles.card}>
      {side}
      <View style={styles.body}>
        <View style={styles.title}>
          <Text
            {...cardReading.name}
            kind="name"
            maxFontSizeMultiplier={1.5}
            numberOfLines={1}
            style={styles.name}
          >
            {name}
          </Text>
          <Star name={name} shortcutKey={props.shortcutKey} isFavoriteByDefault={props.isFavoriteByDefault} />
        </View>
        <View style={styles.below}>
          <View style={styles.texts}>
            <Text kind="label" numberOfLines={detailLines}>
              {detail}
            </Text>
            {status ? <Text kind="detail">{status}</Text> : null}
          </View>
          <View style={styles.control}>{control}</View>
        </View>
      </View>
    </GlassCard>
  )
}

type StarProps = {
  name: string
  /**
   * Identifies the entry among the favorites. It has to be the same wherever the same scene or
   * group is shown, or its star would differ from place to place.
   */
  shortcutKey: string
  /** Until somebody decides otherwise. */
  isFavoriteByDefault?: boolean
}

/**
 * The default is true, so a card that passes nothing, as a scene does, counts as a favorite until
 * its star is pressed.
 */
function Star({ name, shortcutKey, isFavoriteByDefault = true }: StarProps) {
  const t = useTx()
  const reportError = useErrorFeedback()
  // Until the favorites are loaded, the star may show no more than the default. It is disabled for
  // that time, so that a press can't store the opposite of a choice nobody has seen yet.
  const { loaded, isFavorite, setFavorite } = useHomeShortcutFavorites()
  // The press stores the opposite of what is shown, not merely a mark. A group that is a favorite
  // by default can thus be taken off for good, by storing false.
  const isChosen = isFavorite(shortcutKey, isFavoriteByDefault)

  return (
    <Pressable
      role="button"
      aria-label={t(isChosen ? 'sceneHub.removeFavorite' : 'sceneHub.addFavorite', { name })}
      aria-selected={isChosen}
      disabled={!loaded}
      hitSlop={12}
      onPress={() => setFavorite(shortcutKey, !isChosen).catch((failure) => reportError(failure))}
    >
      <StarIcon
        size={20}
        weight={isChosen ? 'fill' : 'regular'}
        color={isChosen ? darkColors.amberText : darkColors.muted}
      />
    </Pressable>
  )
}

/**
 * The texts claim 96 and the gap 10 before the row wraps, so in a row 200 wide a control of up to
 * 94 stays beside them. A wider one moves below, where the automatic margin keeps it at the right.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', minHeight: 96 },
  body: { flex: 1, gap: 2, paddingVertical: 12, paddingLeft: 10, paddingRight: 14 },
  title: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  name: { flex: 1 },
  // With large text the control goes below.
  below: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', columnGap: 10 },
  texts: { flexGrow: 1, flexBasis: 96, gap: 2, alignSelf: 'flex-start' },
  // Far enough from the star that a thumb hits the right one.
  control: { marginTop: 8, marginLeft: 'auto' },
})
