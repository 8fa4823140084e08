/*
 * Lets the user set a zone's manual duration, either by dragging a slider or by picking it in a
 * sheet. Both ways end in the device's onDurationChange with the site and whole seconds. While the
 * slider moves, its value lives here and isn't sent; once let go, the site's own duration is shown
 * again.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import {
  MANUAL_DURATION_MAX_SECONDS,
  MANUAL_DURATION_MIN_SECONDS,
  MANUAL_DURATION_STEP_SECONDS,
  type TidroSite,
} from '../../../irrigation'
import { Slider } from '../../../platform/views/slider'
import { darkColors, Pressable, Text, withFacts } from '../../../ui'
import { useTidroDevice } from '../device'
import { TidroDurationSheet } from '../kit'
import { formatDuration } from '../rules'

/** How long the next run by hand takes. */
export function ManualDuration({ site, disabled }: { site: TidroSite; disabled: boolean }) {
  const t = useTx()
  const { name, manualDurationSeconds } = site
  const onDurationChange = useTidroDevice((device) => device.onDurationChange)
  const [isPicking, setIsPicking] = useState(false)
  // Under the finger the slider is ahead of the site, which has the last word.
  const [sliding, setSliding] = useState<{ seconds: number; instead: TidroSite } | null>(null)
  // The slid value counts just for the very site object it was dragged over. If the site has 600
  // and the finger is at 900, 900 is shown; as soon as the device brings a new object for the
  // site, the comparison fails and that object's duration is shown, without any effect to clear
  // the state.
  const seconds = sliding?.instead === site ? sliding.seconds : manualDurationSeconds

  function confirm(picked: number) {
    // The sheet can still be open when the controls become disabled, for instance because a
    // command has begun. The pick is then refused with false and nothing is sent.
    if (disabled) return false
    void onDurationChange(site, picked)
  }

  return (
    <View>
      <View style={styles.line}>
        <Text aria-hidden>{t('tidro.control.manualDuration')}</Text>
        <Pressable
          role="button"
          aria-label={withFacts(t('tidro.picker.editDuration', { name }), formatDuration(seconds))}
          disabled={disabled}
          hitSlop={12}
          onPress={() => setIsPicking(true)}
        >
          <Text kind="name" color={disabled ? 'mutedStrong' : 'text'} style={styles.figures}>
            {formatDuration(seconds)} ›
          </Text>
        </Pressable>
      </View>
      <View style={disabled && styles.disabled}>
        <Slider
          label={t('tidro.control.manualDurationA11y', { name })}
          value={seconds}
          valueText={formatDuration(seconds)}
          increaseLabel={t('common.increase')}
          decreaseLabel={t('common.decrease')}
          minimumValue={MANUAL_DURATION_MIN_SECONDS}
          maximumValue={MANUAL_DURATION_MAX_SECONDS}
          step={MANUAL_DURATION_STEP_SECONDS}
          disabled={disabled}
          onValueChange={(value) => setSliding({ seconds: Math.round(value), instead: site })}
          onSlidingComplete={(value) => {
            // Not awaited: the command tells the user itself if it can't be done. It is rounded
            // like the value under the finger, so that what was shown is what is sent.
            void onDurationChange(site, Math.round(value))
            // The link may be gone meanwhile: then the site keeps its duration.
            setSliding(null)
          }}
          colors={{ filled: darkColors.amberBright, rest: darkColors.ink760, thumb: darkColors.textWarm }}
        />
      </View>
      {isPicking && (
        <TidroDurationSheet
          title={t('tidro.control.manualDuration')}
          seconds={manualDurationSeconds}
          minimum={MANUAL_DURATION_MIN_SECONDS}
          maximum={MANUAL_DURATION_MAX_SECONDS}
          onClose={() => setIsPicking(false)}
          onConfirm={confirm}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 8,
  },
  figures: { fontVariant: ['tabular-nums'] },
  disabled: { opacity: 0.42 },
})
