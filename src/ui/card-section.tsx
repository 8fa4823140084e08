/*
 * Lays out the cards of a page: a section with an optional heading above its card, and an
 * introduction with an optional icon beside a title and a body. Both use the flat GlassCard and
 * keep no state.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { GlassCard } from './card'
import type { Icon } from './icons'
import { LargeSectionHeader } from './links'
import { Text } from './text'
import { darkColors } from './theme'

type CardSectionProps = {
  /**
   * Without a title the whole header line is left out, and end with it.
   */
  title?: string
  /** At the other end of the title's line. */
  end?: ReactNode
  /**
   * Off by default, so that rows reach the card's edges.
   */
  isPadded?: boolean
  children: ReactNode
}

/** A page's section in one card: rows, or, padded, anything else. */
export const CardSection = ({ title, end, isPadded = false, children }: CardSectionProps) => (
  <View style={styles.section}>
    {title ? (
      <View style={styles.header}>
        <LargeSectionHeader label={title} />
        {end ? <View style={styles.end}>{end}</View> : null}
      </View>
    ) : null}
    <GlassCard flat style={isPadded && styles.padded}>
      {children}
    </GlassCard>
  </View>
)

/** What a page is about, on its first card. */
export const Intro = ({ icon: IntroIcon, title, body }: { icon?: Icon; title: string; body: string }) => (
  <GlassCard flat style={styles.intro}>
    {IntroIcon && <IntroIcon size={26} color={darkColors.amberText} />}
    <View style={styles.introTexts}>
      <Text kind="name">{title}</Text>
      <Text>{body}</Text>
    </View>
  </GlassCard>
)

/**
 * The automatic margin pushes end to the far side, also when it wraps below a long title. The
 * intro's texts take the width left beside the icon, so a long body wraps there.
 */
const styles = StyleSheet.create({
  section: { gap: 10 },
  header: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12 },
  end: { marginLeft: 'auto' },
  padded: { gap: 12, padding: 14 },
  intro: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 14 },
  introTexts: { flex: 1, gap: 2 },
})
