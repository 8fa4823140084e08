/*
 * Draws one favourite as a card with its name, its icon and a single button, which runs a scene or
 * switches a group. Pressing the card calls onOpen, pressing the button onAction. It keeps no
 * state: power, pending and disabled are the caller's to work out.
 */
import { PlayIcon } from 'phosphor-react-native/src/icons/Play'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { LightGroupPower } from '../../../light-protocol'
import { cardReading } from '../../../platform/views/card-reading'
import { DevicePowerButton, darkColors, GlassCard, type Icon, SmallButton, Text } from '../../../ui'

type HomeShortcutCardProps = {
  name: string
  Icon: Icon
  /** Its button runs a scene instead of switching a group. */
  scene?: boolean
  /**
   * Left out, it counts as unknown, which keeps the power button disabled whatever "disabled"
   * says.
   */
  power?: LightGroupPower
  pending?: boolean
  /**
   * Reaches the power button alone; a scene's button doesn't get it.
   */
  isReversible?: boolean
  disabled?: boolean
  scale?: number
  /**
   * Without it the name also goes without the props of cardReading.
   */
  onOpen?: () => void
  onAction?: () => void
}

/** A favourite scene or group. */
export function HomeShortcutCard(props: HomeShortcutCardProps) {
  const { name, Icon, scene = false, power = 'unknown', pending = false, disabled = false } = props
  const { scale = 1, onOpen, onAction = () => {} } = props
  const t = useTx()
  // A group with just some of its lights on counts as lit too. A scene's card stays unlit,
  // whatever power it is given.
  const isLit = !scene && (power === 'on' || power === 'mixed')

  return (
    <GlassCard flat holdsControls isLit={isLit} onPress={onOpen} style={styles.tile}>
      {/* Larger, a word such as "Cumpleaños" would break on small phones. */}
      <Text {...(onOpen && cardReading.name)} kind="name" maxFontSizeMultiplier={1.25} numberOfLines={2}>
        {name}
      </Text>
      <View style={styles.foot}>
        <Icon size={26} color={darkColors.amberText} />
        {scene ? (
          <SmallButton
            label={t('common.execute')}
            icon={PlayIcon}
            aria-label={t('home.executeShortcut', { name })}
            disabled={disabled}
            isRunning={pending}
            onPress={onAction}
          />
        ) : (
          <DevicePowerButton
            state={power}
            label={t('home.toggleShortcut', { name })}
            pending={pending}
            isReversible={props.isReversible}
            disabled={disabled || power === 'unknown'}
            scale={scale}
            onPress={onAction}
          />
        )}
      </View>
    </GlassCard>
  )
}

/**
 * At 49% two tiles fit side by side. The height is a minimum, so a name of two lines or a foot
 * that wraps makes the tile grow.
 */
const styles = StyleSheet.create({
  tile: {
    width: '49%',
    minHeight: 96,
    padding: 12,
    paddingLeft: 14,
    justifyContent: 'space-between',
    gap: 12,
  },
  foot: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    rowGap: 8,
  },
})
