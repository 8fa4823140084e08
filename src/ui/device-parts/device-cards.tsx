// The app doesn't use this yet.

// Cards that tell of one device: its name, how its Bluetooth does, and that there is none yet.

import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import type { BleSessionState } from '../../ble'
import { useTx } from '../../i18n'
import { PrimaryButton } from '../buttons'
import { GlassCard } from '../card'
import type { Icon } from '../icons'
import { SmallButton } from '../small-buttons'
import { Message } from '../states'
import { Text } from '../text'
import { darkColors, radii } from '../theme'

/**
 * `trailing` is drawn as it comes, after the texts, so it brings its own size and style.
 */
type DeviceHeroProps = { icon: Icon; title: string; subtitle: string; trailing?: ReactNode }

/**
 * The icon comes in as a component, not as an element, so that its size and colour are set here.
 */
export const DeviceHero = ({ icon: HeroIcon, title, subtitle, trailing }: DeviceHeroProps) => (
  <GlassCard style={styles.card}>
    <View style={styles.tile}>
      <HeroIcon size={26} color={darkColors.amberText} />
    </View>
    <View style={styles.texts}>
      <Text kind="name">{title}</Text>
      <Text kind="detail">{subtitle}</Text>
    </View>
    {trailing}
  </GlassCard>
)

type DeviceStatusBannerProps = {
  state: BleSessionState
  /** What went wrong last, in the user's words. */
  error?: string | null
  /**
   * Without it the banner has no button.
   */
  onReconnect?: () => void
}

/** Draws nothing while all is well. */
export function DeviceStatusBanner({ state, error = null, onReconnect }: DeviceStatusBannerProps) {
  // Stands before the early return because hooks have to run in the same order on every render.
  const t = useTx()
  // Both have to be well: an error is still told while the session is ready.
  if (state === 'ready' && !error) return null

  const isUnderWay = state === 'connecting' || state === 'initializing'
  return (
    <GlassCard flat style={styles.card}>
      <View role="status" style={styles.texts}>
        <Text kind="name">{t(error ? 'connection.operationFailed' : `connection.${wordFor(state)}`)}</Text>
        <Text kind="detail">{error ?? t('connection.bleReadyHint')}</Text>
      </View>
      {onReconnect && !isUnderWay && <SmallButton label={t('common.reconnect')} onPress={onReconnect} />}
    </GlassCard>
  )
}

/**
 * Gives the last part of the `connection.` key for the title. A state without a word of its own
 * becomes `nearby`: `disconnected` stays as it is, while `authenticating` turns into `nearby`.
 * With an error the title doesn't use it.
 */
const wordFor = (state: BleSessionState) => {
  // `as const` keeps the literal types, so the result is one of five known words and not just any
  // string.
  const hasWord = ['connecting', 'reconnecting', 'error', 'disconnected'] as const
  return hasWord.find((word) => word === state) ?? 'nearby'
}

/**
 * The texts are drawn as given, so the caller translates them.
 */
type EmptyDeviceStateProps = { title: string; body: string; actionLabel?: string; onAction?: () => void }

/**
 * The button needs both a label and an action; with only one of them none is drawn.
 */
export const EmptyDeviceState = ({ title, body, actionLabel, onAction }: EmptyDeviceStateProps) => (
  <Message icon={BluetoothIcon} title={title} body={body}>
    {actionLabel && onAction ? <PrimaryButton label={actionLabel} onPress={onAction} /> : null}
  </Message>
)

/**
 * `card` is shared by the hero and the banner, so a change to it moves both.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, padding: 14 },
  tile: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  // With large text what follows goes below.
  texts: { flexGrow: 1, flexBasis: 130, gap: 2 },
})
