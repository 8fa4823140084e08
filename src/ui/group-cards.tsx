// A group of lights, or one of them: the card on top of its screen, and the list of its members.

import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { CaretUpIcon } from 'phosphor-react-native/src/icons/CaretUp'
import { type ReactNode, useState } from 'react'
import { type ImageSourcePropType, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { GlassCard } from './card'
import { GroupIcon, type Icon, LightingDeviceIcon } from './icons'
import { Picture } from './picture'
import { Pressable, type PressableProps } from './pressable'
import { rowStyles } from './row-styles'
import { Text } from './text'
import { darkColors, radii } from './theme'

type LightGroupHeroCardProps = {
  title: string
  meta: string
  /** Beside the title, such as a power button. */
  action?: ReactNode
  /**
   * Wins over `icon` when both are given.
   */
  image?: ImageSourcePropType
  /** Where there is no image. */
  icon?: Icon
  isLit?: boolean
  children?: ReactNode
}

/**
 * With neither image nor icon it shows the group icon. Image and icon take the same tile of 64 by
 * 64, so the texts beside it start at the same place either way.
 */
export function LightGroupHeroCard(props: LightGroupHeroCardProps) {
  const { title, meta, action, image, icon: HeroIcon = GroupIcon, isLit, children } = props
  return (
    <GlassCard flat isLit={isLit} style={styles.hero}>
      {image ? (
        <Picture source={image} style={styles.heroTile} />
      ) : (
        <View style={styles.heroTile}>
          <HeroIcon size={32} color={darkColors.amberText} />
        </View>
      )}
      <View style={styles.heroTexts}>
        <View style={styles.heading}>
          <Text kind="name" numberOfLines={2} style={styles.title}>
            {title}
          </Text>
          {action}
        </View>
        <Text kind="detail">{meta}</Text>
        {children}
      </View>
    </GlassCard>
  )
}

export type LightGroupMember = {
  /** Unique in its card. */
  id: string
  /** "light-strip", or any lamp's. */
  type: string
  name: string
  subtitle: string
  /** Null while it isn't known. */
  on: boolean | null
  /**
   * Without it the row can't be pressed and shows no caret at its end.
   */
  onPress?: () => void
}

type LightGroupMembersCardProps = {
  members: readonly LightGroupMember[]
  /** What the members belong to: the list of another one is folded again. */
  scopeKey: string
}

/**
 * A card with exactly this many members shows them all and has no toggle.
 */
const shownAtFirst = 4

export function LightGroupMembersCard({ members, scopeKey }: LightGroupMembersCardProps) {
  const t = useTx()
  // Holds the key of the expanded scope instead of a flag. When `scopeKey` changes, the comparison
  // below fails in that same render, so the new list is never drawn expanded first and no effect
  // has to reset it. Coming back to the earlier scope finds it expanded still, unless another was
  // expanded in between.
  const [expandedKey, setExpandedKey] = useState<string | null>(null)
  const isExpanded = expandedKey === scopeKey
  const shown = isExpanded ? members : members.slice(0, shownAtFirst)
  const Caret = isExpanded ? CaretUpIcon : CaretDownIcon

  // The hint counts all members, also those that are folded away, so it doesn't change with the
  // toggle.
  return (
    <GlassCard flat>
      <View style={styles.header}>
        <Text kind="name" role="heading">
          {t('mcl.groupDevices')}
        </Text>
        <Text kind="detail">{t('mcl.groupDevicesHint', { count: members.length })}</Text>
      </View>
      {shown.map((member) => (
        <Member key={member.id} {...member} />
      ))}
      {members.length > shownAtFirst && (
        <Pressable
          role="button"
          aria-expanded={isExpanded}
          onPress={() => setExpandedKey(isExpanded ? null : scopeKey)}
          style={styles.toggle}
        >
          <Text color="amberText">{t(isExpanded ? 'mcl.collapseMembers' : 'mcl.viewAllMembers')}</Text>
          <Caret size={14} color={darkColors.amberText} />
        </Pressable>
      )}
    </GlassCard>
  )
}

/**
 * The dot has three looks, the later style winning: plain for off, `dotUnknown` for null and
 * `dotOn` for on. The icon has only two, so a light whose state isn't known is drawn like one that
 * is off.
 */
const Member = ({ type, name, subtitle, on, onPress }: LightGroupMember) => (
  <LightRow
    type={type}
    name={name}
    details={[subtitle]}
    isLit={on === true}
    onPress={onPress}
    end={
      <>
        <View style={[styles.dot, on === null && styles.dotUnknown, on && styles.dotOn]} />
        {onPress && <CaretRightIcon size={18} color={darkColors.muted} />}
      </>
    }
  />
)

/**
 * The picked props are handed to the pressable as they are. `disabled` also dims the tile and the
 * name, and does so in a row without `onPress` too.
 */
type LightRowProps = Pick<PressableProps, 'role' | 'aria-label' | 'aria-checked' | 'disabled'> & {
  /** "light-strip", or any lamp's. */
  type: string
  name: string
  /**
   * Each text is its own React key, so the texts of one row have to differ.
   */
  details: readonly string[]
  /**
   * Fills the icon and colours it amber; the name stays as it is.
   */
  isLit?: boolean
  /** At the right end. */
  end: ReactNode
  onPress?: () => void
}

/** A light in a card's list. */
export function LightRow({ type, name, details, isLit = false, end, onPress, ...press }: LightRowProps) {
  // Built once for both wrappers below, so that a row looks the same whether it can be pressed or
  // not.
  const content = (
    <>
      <View style={[rowStyles.tile, press.disabled && rowStyles.disabled]}>
        <LightingDeviceIcon
          type={type}
          size={type === 'light-strip' ? 22 : 18}
          weight={isLit ? 'fill' : 'regular'}
          color={isLit ? darkColors.amberText : darkColors.muted}
        />
      </View>
      <View style={styles.texts}>
        <Text
          kind="name"
          color={press.disabled ? 'mutedStrong' : 'text'}
          maxFontSizeMultiplier={1.5}
          numberOfLines={1}
        >
          {name}
        </Text>
        {details.map((detail) => (
          <Text key={detail} kind="detail">
            {detail}
          </Text>
        ))}
      </View>
      {end}
    </>
  )
  // `accessible` makes the row one element for screen readers, which would otherwise stop at each
  // text. It gets no button role, as there is nothing to press.
  if (!onPress) {
    return (
      <View accessible style={rowStyles.row}>
        {content}
      </View>
    )
  }

  // The spread comes after the default role, so a caller that passes 'switch' with `aria-checked`
  // gets a switch instead of a button.
  return (
    <Pressable role="button" {...press} onPress={onPress} style={rowStyles.row}>
      {content}
    </Pressable>
  )
}

/**
 * `title` and `texts` ask for a small fixed width and then grow into what is left. Wrapping is
 * decided by that width and not by the length of the text: a power button stays beside a long
 * title as long as 80, the gap and the button fit in the row.
 */
const styles = StyleSheet.create({
  hero: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 14 },
  heroTile: {
    width: 64,
    height: 64,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    backgroundColor: darkColors.amberSoft,
  },
  heroTexts: { flex: 1, gap: 2 },
  // With large text the button goes below.
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10, rowGap: 4 },
  title: { flexGrow: 1, flexBasis: 80 },

  header: { gap: 2, paddingTop: 14, paddingBottom: 4, paddingHorizontal: 14 },
  texts: { flexGrow: 1, flexBasis: 90, gap: 2 },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: darkColors.muted },
  dotUnknown: { backgroundColor: darkColors.line },
  dotOn: { backgroundColor: darkColors.amberBright },
  toggle: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 4, minHeight: 44 },
})
