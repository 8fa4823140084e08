/*
 * Draws one action of a schedule as a card: its time and its power choice on the first line, then
 * a line for the light's effect and one for the configuration where they apply. The row holds no
 * state and changes nothing itself; presses go to callbacks in the props, and an optional callback
 * that is left out takes its control away with it. `label` and `detail` come as finished text and
 * serve both the screen and the names that screen readers speak.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { MinusCircleIcon } from 'phosphor-react-native/src/icons/MinusCircle'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { StyleSheet, View } from 'react-native'
import type { ScheduleAction, ScheduleTime } from '../../../domain'
import { useTx } from '../../../i18n'
import { useNewFocus } from '../../../platform/views/new-focus'
import { darkColors, GlassCard, Pressable, Segments, Text, withFacts } from '../../../ui'
import { clockText, formatScheduleTime } from '../model'

export type ScheduleActionRowProps = {
  action: ScheduleAction
  /** All actions of the schedule share the sun's time. */
  solar: boolean
  /** What the action does. */
  label: string
  /** How the light looks, or how long it runs. */
  detail: string
  /**
   * True puts a choice between on and off in the row, false only the label. It suits actions that
   * are 'power-on' or 'power-off': with another kind the choice would stand at off.
   */
  canSwitchPower: boolean
  /** Somebody has just added it. */
  isNew?: boolean
  /**
   * Gets the chosen kind alone; building the changed action is left to the owner.
   */
  onPower: (kind: 'power-on' | 'power-off') => void
  /**
   * Called from the time button, which a solar schedule does not show.
   */
  onTime: () => void
  /**
   * Given together with `onConfigure`, both lines appear and each of them shows `detail`.
   */
  onEffect?: () => void
  onConfigure?: () => void
  onRemove?: () => void
}

/**
 * `isNew` is passed to the time button alone, so it has no effect while `solar` is set.
 */
export function ScheduleActionRow(props: ScheduleActionRowProps) {
  const { action, solar, label, detail, canSwitchPower, onEffect, onConfigure, onRemove } = props
  const t = useTx()

  return (
    <GlassCard flat>
      <View style={styles.line}>
        {solar ? (
          <Text kind="name" style={styles.deviceAction}>
            {t('schedule.deviceAction')}
          </Text>
        ) : (
          <TimeButton label={label} time={action.time} isNew={props.isNew} onPress={props.onTime} />
        )}
        <View style={styles.controls}>
          {canSwitchPower ? (
            <Segments
              inset
              isChoice
              isFitted
              aria-label={t('schedule.deviceAction')}
              options={[
                { value: 'power-on', label: t('schedule.powerOn') },
                { value: 'power-off', label: t('schedule.powerOff') },
              ]}
              value={action.kind === 'power-on' ? 'power-on' : 'power-off'}
              onChange={props.onPower}
              style={styles.power}
            />
          ) : (
            <Text color="amberText" style={styles.label}>
              {label}
            </Text>
          )}
          {onRemove && (
            <Pressable
              role="button"
              aria-label={t('schedule.deleteAction', { action: label })}
              hitSlop={11}
              onPress={onRemove}
            >
              <MinusCircleIcon size={22} color={darkColors.muted} />
            </Pressable>
          )}
        </View>
      </View>
      {onEffect && (
        <Pressable
          role="button"
          aria-label={withFacts(t('schedule.useExplicit'), detail)}
          onPress={onEffect}
          style={styles.row}
        >
          <SparkleIcon size={17} color={darkColors.amberText} />
          <Text color="text" style={styles.shrinking}>
            {t('schedule.effectSettings')}
          </Text>
          <Text style={[styles.detail, styles.atEnd]}>{detail}</Text>
          <CaretRightIcon size={16} color={darkColors.muted} />
        </Pressable>
      )}
      {onConfigure && (
        <Pressable
          role="button"
          aria-label={withFacts(t('schedule.configureAction', { action: label }), detail)}
          onPress={onConfigure}
          style={[styles.row, styles.wrapping]}
        >
          <Text style={styles.detail}>{detail}</Text>
          <View style={styles.configure}>
            <Text color="amberText">{t('schedule.configure')}</Text>
            <CaretRightIcon size={16} color={darkColors.muted} />
          </View>
        </Pressable>
      )}
    </GlassCard>
  )
}

/**
 * A `time` of null means that none has been chosen yet.
 */
type TimeButtonProps = { label: string; time: ScheduleTime | null; isNew?: boolean; onPress: () => void }

/**
 * Has three looks. A clock time stands in large figures that shrink to 80 percent at the least to
 * stay on one line; a solar time is ordinary text, as it needs more words; a missing time becomes
 * an amber prompt with a clock icon.
 */
function TimeButton({ label, time, isNew = false, onPress }: TimeButtonProps) {
  const t = useTx()
  // Null stays null here, so that `??` can fill in the words for a missing time: one message for
  // screen readers, another on the button.
  const text = time && formatScheduleTime(time)
  return (
    <Pressable
      {...useNewFocus(isNew)}
      role="button"
      aria-label={t('schedule.editActionTime', { action: label, time: text ?? t('schedule.timeUnset') })}
      onPress={onPress}
      style={styles.time}
    >
      {time?.kind === 'clock' ? (
        <Text
          kind="headline"
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.8}
          style={styles.figures}
        >
          {clockText(time)}
        </Text>
      ) : (
        <>
          {!time && <ClockIcon size={20} color={darkColors.amberText} />}
          <Text kind={time ? 'body' : 'name'} color={time ? 'text' : 'amberText'} style={styles.shrinking}>
            {text ?? t('schedule.chooseTime')}
          </Text>
        </>
      )}
      <CaretRightIcon size={16} color={darkColors.muted} />
    </Pressable>
  )
}

/**
 * Touch areas come to 44 points: the time button and the lower lines through `minHeight`, the
 * remove button through its icon of 22 with a `hitSlop` of 11 on either side. The first line may
 * wrap, so a long time or large text sends the controls below instead of squeezing them; their
 * `flexGrow` and `flex-end` keep them at the right edge in both cases.
 */
const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 10,
    minHeight: 64,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
  time: { flexDirection: 'row', alignItems: 'center', gap: 6, flexShrink: 1, minHeight: 44 },
  figures: { fontVariant: ['tabular-nums'] },
  // As high as the time that stands in its place.
  deviceAction: { flexShrink: 1, paddingVertical: 11 },
  controls: { flexGrow: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 10 },
  power: { flexGrow: 1, minWidth: 108, maxWidth: 148 },
  label: { flexShrink: 1, textAlign: 'right' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 9,
    minHeight: 44,
    marginHorizontal: 14,
    paddingVertical: 8,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: darkColors.lineStrong,
  },
  shrinking: { flexShrink: 1 },
  // With large text the link goes below.
  wrapping: { flexWrap: 'wrap', alignContent: 'center' },
  configure: { flexDirection: 'row', alignItems: 'center', gap: 9, marginLeft: 'auto' },
  detail: { flexGrow: 1, flexBasis: 110 },
  atEnd: { flexShrink: 1, textAlign: 'right' },
})
