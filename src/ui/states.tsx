// What a page shows while it waits, when it is empty, when reading failed, and for somebody who may only look.

import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { GlassCard } from './card'
import type { Icon } from './icons'
import { Text } from './text'
import { darkColors, radii } from './theme'
import { useSpoken } from './use-spoken'

type NoticeProps = {
  title: string
  body?: string
  icon?: Icon
  /** "info" where nothing is wrong. */
  tone?: 'danger' | 'info'
  /** What can be done about it. */
  children?: ReactNode
}

/** Above what it speaks of. */
export const Notice = (props: NoticeProps) => {
  // Without a tone or an icon this is a failure notice with a warning sign. A caller that only
  // informs has to pass "info", or the title is handed on to be spoken.
  const { title, body, icon: NoticeIcon = WarningCircleIcon, tone = 'danger', children } = props
  // Everything in a tone except iconColor becomes style of the outer View, laid over
  // styles.notice. A key added to a tone therefore lands there as well, unless it is taken out
  // here.
  const { iconColor, ...ground } = tones[tone]
  // Hooks have to run on every render in the same order, so the tone chooses what is passed and
  // not whether the call is made. The body is not part of it: what must be heard belongs in the
  // title.
  useSpoken(tone === 'danger' ? title : '')
  return (
    <View role="status" style={[styles.notice, ground]}>
      <NoticeIcon size={20} color={iconColor} />
      <View style={styles.noticeTexts}>
        <Text isStrong color="text">
          {title}
        </Text>
        {body ? <Text>{body}</Text> : null}
        {children ? <View style={styles.noticeActions}>{children}</View> : null}
      </View>
    </View>
  )
}

/** For somebody who may only look. */
export function ViewOnlyNotice({ title, body }: { title?: string; body?: string }) {
  const t = useTx()
  // Only a missing title falls back to the general sentence; an empty one would be kept, because
  // ?? looks for null and undefined alone.
  return <Notice tone="info" icon={LockSimpleIcon} title={title ?? t('home.guestViewOnly')} body={body} />
}

type MessageProps = { icon: Icon; title: string; body?: string; isFailure?: boolean; children?: ReactNode }

/** In place of content, with the one action that helps. */
export const Message = ({ icon: MessageIcon, title, body, isFailure = false, children }: MessageProps) => {
  // One flag decides three things: whether the title is handed on to be spoken, the icon's colour,
  // and the alert role around the texts. The children stay outside that role, so a button is not
  // part of the alert.
  useSpoken(isFailure ? title : '')
  return (
    <GlassCard flat style={styles.message}>
      <MessageIcon size={32} color={isFailure ? darkColors.danger : darkColors.muted} />
      <View role={isFailure ? 'alert' : undefined} style={styles.messageTexts}>
        <Text kind="name" style={styles.centered}>
          {title}
        </Text>
        {body ? <Text style={styles.body}>{body}</Text> : null}
      </View>
      {children}
    </GlassCard>
  )
}

/**
 * The label decides how screen readers meet the whole group: with one it is a single progressbar
 * with that name, without one it has neither role nor name. It is marked as busy either way.
 */
type PlaceholderProps = {
  /**
   * How many cards stand below each other. With 0 the outer View remains, without a card in it.
   */
  count?: number
  /**
   * Without a picture the grey lines begin 14 from the card's left edge, since their margin stays.
   */
  hasPicture?: boolean
  /** What is being read, for screen readers. */
  label?: string
}

/** The shape of cards that are still being read, at rest. */
export const Placeholder = ({ count = 1, hasPicture = true, label }: PlaceholderProps) => (
  <View
    accessible={Boolean(label)}
    role={label ? 'progressbar' : undefined}
    aria-label={label}
    aria-busy
    style={styles.placeholders}
  >
    {Array.from({ length: count }, (_, card) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: all are alike
      <GlassCard key={card} flat style={styles.placeholder}>
        {hasPicture && <View style={styles.placeholderPicture} />}
        <View style={styles.placeholderTexts}>
          <View style={[styles.line, styles.nameLine]} />
          <View style={[styles.line, { width: '46%' }]} />
          <View style={[styles.line, { width: '56%' }]} />
        </View>
        <View style={styles.placeholderPower} />
      </GlassCard>
    ))}
  </View>
)

/**
 * The keys are the values that the tone of a Notice can take. It is declared below its user, which
 * works because it is read only when a Notice renders, after the module has loaded.
 */
const tones = {
  danger: { iconColor: darkColors.danger, backgroundColor: darkColors.dangerSoft },
  info: { iconColor: darkColors.amberText, backgroundColor: darkColors.amberSoft },
}

const styles = StyleSheet.create({
  notice: { flexDirection: 'row', gap: 10, padding: 14, borderRadius: radii.lg },
  noticeTexts: { flex: 1, gap: 2 },
  noticeActions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 6 },

  message: { alignItems: 'center', gap: 16, paddingVertical: 24, paddingHorizontal: 18 },
  messageTexts: { alignItems: 'center', gap: 4 },
  centered: { textAlign: 'center' },
  body: { maxWidth: 280, textAlign: 'center' },

  placeholders: { gap: 6 },
  placeholder: { flexDirection: 'row', alignItems: 'center', minHeight: 96, paddingRight: 12 },
  placeholderPicture: { width: '26%', alignSelf: 'stretch', backgroundColor: darkColors.ink760 },
  placeholderTexts: { flex: 1, gap: 10, marginLeft: 14 },
  line: { height: 10, borderRadius: 5, backgroundColor: darkColors.ink760 },
  nameLine: { width: '64%', height: 14 },
  placeholderPower: { width: 52, height: 32, borderRadius: 16, backgroundColor: darkColors.ink760 },
})
