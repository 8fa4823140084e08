/*
 * Draws a bottom sheet that offers quick colours for the whole light and three ways onward: a
 * colour of one's own, segments, and a new effect. A swatch calls its handler at once and doesn't
 * ask the sheet to close. The other three park their action in a ref, ask the parent to close, and
 * run only when the sheet reports its dismissal. What is enabled comes from the parent's props,
 * while the marked swatch is read from the light's store, so the sheet has to be drawn inside a
 * LightControlProvider.
 */
import { GridFourIcon } from 'phosphor-react-native/src/icons/GridFour'
import { PaletteIcon } from 'phosphor-react-native/src/icons/Palette'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { useRef } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { BottomSheet, GlassCard, IconButton, Text } from '../../../ui'
import { isSameRgb, LIGHT_COLOR_PRESETS, type RgbColor, rgbToHex, Swatch } from '../../light-controls'
import { shownColor } from '../control/shown-effect'
import { EntryCard, type EntryLock } from './entry-card'
import { useLight } from './light-control-context'

type CustomizeSheetProps = {
  visible: boolean
  /**
   * Without canControl everything in here is disabled, whatever the four flags below say. The two
   * other fields only choose the line that the entry cards show.
   */
  lock: EntryLock
  canPickColor: boolean
  canPickPreset: boolean
  canPickSegments: boolean
  canCreateEffect: boolean
  /**
   * Called for a plain closing and also before each way onward, so it should do no more than make
   * `visible` false.
   */
  onClose: () => void
  onPreset: (color: RgbColor) => void
  onCustomColor: () => void
  onSegments: () => void
  onCreateEffect: () => void
}

/** Quick colours, and the ways to designs of one's own. */
export function CustomizeSheet(props: CustomizeSheetProps) {
  const { visible, lock, onClose } = props
  const t = useTx()
  // A ref and not state: parking an action needs no new drawing, and goOn finds the newest one
  // whichever render it was made in.
  const next = useRef<(() => void) | null>(null)

  /** What leads elsewhere waits until this sheet is gone: two things that slide at once stutter. */
  const leaveFor = (action: () => void) => () => {
    // Parked before the closing starts, so that the action is there however soon the dismissal is
    // reported.
    next.current = action
    onClose()
  }
  function goOn() {
    // Emptied before the action runs, or the next plain closing would run it a second time. When
    // the sheet was closed without a choice the ref is null and nothing is called.
    const action = next.current
    next.current = null
    action?.()
  }

  return (
    <BottomSheet
      visible={visible}
      scrollable
      title={t('rudidevLight.customize')}
      onClose={onClose}
      onDismiss={goOn}
    >
      <GlassCard flat style={styles.whole}>
        <View style={styles.head}>
          <View style={styles.texts}>
            <Text kind="name">{t('light.whole')}</Text>
            <Text kind="detail">{t('rudidevLight.wholeHint')}</Text>
          </View>
          <IconButton
            icon={PaletteIcon}
            diameter={44}
            aria-label={t('rudidevLight.customColor')}
            disabled={!lock.canControl || !props.canPickColor}
            style={!(lock.canControl && props.canPickColor) && styles.disabled}
            onPress={leaveFor(props.onCustomColor)}
          />
        </View>
        <QuickColors disabled={!lock.canControl || !props.canPickPreset} onPick={props.onPreset} />
      </GlassCard>
      <EntryCard
        icon={GridFourIcon}
        title={t('light.segments')}
        hint={t('rudidevLight.segmentHint')}
        isAvailable={props.canPickSegments}
        lock={lock}
        onPress={leaveFor(props.onSegments)}
      />
      <EntryCard
        icon={SparkleIcon}
        title={t('rudidevLight.effect')}
        hint={t('rudidevLight.effectHint')}
        isAvailable={props.canCreateEffect}
        lock={lock}
        onPress={leaveFor(props.onCreateEffect)}
      />
    </BottomSheet>
  )
}

type QuickColorsProps = { disabled: boolean; onPick: (color: RgbColor) => void }

function QuickColors({ disabled, onPick }: QuickColorsProps) {
  const t = useTx()
  // Null for white or a scene, and then no swatch is marked, even if the last colour equals a
  // preset.
  const shown = useLight(shownColor)
  return (
    <View role="radiogroup" style={styles.swatches}>
      {LIGHT_COLOR_PRESETS.map(({ id, color }) => (
        <Swatch
          key={id}
          diameter={46}
          color={rgbToHex(color)}
          aria-label={t(`light.presets.${id}`)}
          isChosen={shown !== null && isSameRgb(color, shown)}
          disabled={disabled}
          onPress={() => onPick(color)}
        />
      ))}
    </View>
  )
}

const styles = StyleSheet.create({
  whole: { gap: 14, padding: 14 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, gap: 2 },
  // The swatches keep room for a ring around them.
  swatches: { flexDirection: 'row', justifyContent: 'space-between', marginHorizontal: -4 },
  disabled: { opacity: 0.42 },
})
