/*
 * Lays out the colour controls of a light, for the whole of it or for chosen segments, as a column
 * of cards that come and go with scope, mode and what the light can do. Colour, selection and mode
 * are not kept here: they come in as props, and changes go back out through callbacks for the
 * caller to act on. The segment card reports changes to the selection, and that selection in turn
 * unlocks the colour picker and the emitter sliders. The only state held here is the measured
 * width of the row of pattern buttons.
 */
import { CheckSquareIcon } from 'phosphor-react-native/src/icons/CheckSquare'
import { useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { darkColors, GlassCard, Pressable, radii, Segments, Text } from '../../ui'
import { type HsvColor, type RgbColor, rgbToHex } from './colors'
import { LightColorPicker } from './light-color-picker'
import { PercentSlider } from './percent-slider'
import { type SegmentPattern, segmentPatterns } from './segment-patterns'
import { SnakeSegmentSelector } from './snake-segment-selector'
import { StripBand } from './strip-band'
import type { EmitterControl } from './white-emitters'

/**
 * In 'whole' the picker obeys `disabled`; in 'segments' it obeys the segment lock and needs a
 * selection as well.
 */
export type LightColorScope = 'whole' | 'segments'
/**
 * Counts only while the scope is 'whole': segments are coloured by the picker even when the mode
 * still says 'cct'.
 */
export type LightColorMode = 'rgb' | 'cct'

/** What a caller has no use for is left out. */
export type LightColorControlPanelProps = {
  scope: LightColorScope
  /**
   * The tabs also need `segmentAvailable`. Hiding them leaves the scope as it is, so a caller can
   * hold the panel to one scope.
   */
  showScopeTabs?: boolean
  /**
   * Even when true, the line waits for the 'segments' scope and at least one selected segment.
   */
  showSyncStatus?: boolean
  borderless?: boolean
  /** The current colour, and where it lies on the wheel. Null where there is none, or more than one. */
  selected: RgbColor | null
  hsv: HsvColor | null
  emitterControls?: readonly Pick<EmitterControl, 'id' | 'label' | 'value'>[]
  /**
   * False removes the picker and the tabs between the two modes. The caller then has to pass 'cct'
   * as the mode, because the temperature card looks at `colorMode` and not at this.
   */
  rgbAvailable?: boolean
  colorMode?: LightColorMode
  cctAvailable?: boolean
  /**
   * Without this and the two limits below, the slider stands at 4000 in a range from 2700 to 6500.
   */
  cctKelvin?: number
  cctMinimumKelvin?: number
  cctMaximumKelvin?: number
  /**
   * The temperature slider looks at this alone, so a caller that wants it locked along with the
   * rest sets both this and `disabled`.
   */
  cctDisabled?: boolean
  segmentAvailable?: boolean
  segmentCount?: number
  /** As #RRGGBB, by segment. */
  segmentColors?: ReadonlyMap<number, string>
  segmentRelativeBrightness?: ReadonlyMap<number, number>
  /**
   * Taken as 100 where it is missing. The slider itself shows only with
   * `segmentBrightnessAvailable`.
   */
  segmentBrightness?: number
  segmentBrightnessAvailable?: boolean
  /**
   * Belongs to the caller, who updates it on `onSelectSegment` and `onPattern`. A missing set
   * means the same as an empty one.
   */
  activeSegments?: ReadonlySet<number>
  /**
   * A missing state counts as 'idle', which is worded as synced.
   */
  syncState?: 'idle' | 'syncing' | 'error'
  disabled: boolean
  /** Of the segment controls, where it differs. */
  segmentDisabled?: boolean
  /**
   * Locks the emitter sliders on top of `disabled`, in either scope. `segmentDisabled` has no say
   * over them.
   */
  whiteEmitterDisabled?: boolean
  onScope?: (scope: LightColorScope) => void
  onColorMode?: (mode: LightColorMode) => void
  onCctChange?: (kelvin: number) => void
  onCctComplete?: (kelvin: number) => void
  onHsvChange: (color: HsvColor) => void
  onHsvComplete: (color: HsvColor) => void
  onWheelGestureChange: (isActive: boolean) => void
  onPreset: (color: RgbColor) => void
  onApplyColor: (color: RgbColor) => void
  onEmitterChange?: (id: EmitterControl['id'], percent: number) => void
  onEmitterComplete?: (id: EmitterControl['id'], percent: number) => void
  onSelectSegment?: (index: number, isSelected: boolean) => void
  onSegmentGestureChange?: (isActive: boolean) => void
  /**
   * The one callback of this slider: unlike temperature and emitters, it has no second one for
   * completion.
   */
  onSegmentBrightness?: (percent: number) => void
  /** `segmentsOfPattern` says which segments it means. */
  onPattern?: (pattern: SegmentPattern) => void
}

/** Colours a whole strip or chosen segments of it. What is sent, and when, is the screen's decision. */
export function LightColorControlPanel(props: LightColorControlPanelProps) {
  const { scope, disabled, rgbAvailable = true, colorMode = 'rgb', emitterControls = [] } = props
  // The fallbacks for the set and the map are constants outside the component, so a caller that
  // leaves them out doesn't cause a new empty object, and with it a changed prop, at every render.
  const { segmentAvailable = false, activeSegments = noSegments, segmentColors = noColors } = props
  const { showScopeTabs = true, showSyncStatus = true, borderless = false, cctAvailable = false } = props
  const { onColorMode } = props
  const t = useTx()
  const colorsSegments = scope === 'segments'
  const isNothingSelected = activeSegments.size === 0
  // `??` lets an explicit false win: with `disabled` true and `segmentDisabled` false, segments
  // can still be picked and coloured. Only a missing value falls back to `disabled`.
  const isSegmentLocked = props.segmentDisabled ?? disabled
  // A colour for segments needs segments to go to, so an empty selection locks the picker. The
  // segment card is given `isSegmentLocked` instead; with this lock nobody could make the first
  // selection.
  const isColorLocked = colorsSegments ? isSegmentLocked || isNothingSelected : disabled
  // An empty selection matters only in the 'segments' scope. For the whole light it is normal, and
  // the emitters stay usable.
  const areEmittersLocked =
    (props.whiteEmitterDisabled ?? false) || disabled || (colorsSegments && isNothingSelected)
  const cardStyle = [styles.card, borderless && styles.borderless]

  // For a light with colour, temperature, emitters and segments, 'whole' with 'rgb' shows picker
  // and emitters, 'whole' with 'cct' shows the temperature card without them, and 'segments' shows
  // the segment card, picker and emitters whatever the mode. The picker's `isApplied` is simply
  // true for the whole light; for segments it depends on the colours they have.
  return (
    <View style={styles.panel}>
      {segmentAvailable && showScopeTabs && (
        <Segments
          options={[
            { value: 'whole', label: t('light.whole') },
            { value: 'segments', label: t('light.segments') },
          ]}
          value={scope}
          onChange={(next) => props.onScope?.(next)}
        />
      )}
      {colorsSegments && segmentAvailable && <SegmentCard {...props} isLocked={isSegmentLocked} />}
      {!colorsSegments && cctAvailable && rgbAvailable && (
        <Segments
          options={[
            { value: 'rgb', label: t('light.rgbMode') },
            { value: 'cct', label: t('light.cctMode') },
          ]}
          value={colorMode}
          onChange={(mode) => onColorMode?.(mode)}
        />
      )}
      {rgbAvailable && (colorsSegments || colorMode === 'rgb') && (
        <GlassCard flat style={cardStyle}>
          {colorsSegments && (
            <View style={styles.titleLine}>
              <Text kind="name" style={styles.title}>
                {t('light.setSelectedColor')}
              </Text>
              <Text color={isNothingSelected ? 'amberText' : 'mutedStrong'} style={styles.figures}>
                {isNothingSelected
                  ? t('light.pickSegments')
                  : t('light.selectedCount', { count: activeSegments.size })}
              </Text>
            </View>
          )}
          {colorsSegments && (
            <StripBand
              count={props.segmentCount ?? 0}
              colors={segmentColors}
              relativeBrightness={props.segmentRelativeBrightness}
              selected={activeSegments}
            />
          )}
          <LightColorPicker
            selected={props.selected}
            isApplied={!colorsSegments || haveColor(activeSegments, segmentColors, props.selected)}
            hsv={props.hsv}
            disabled={isColorLocked}
            borderless={borderless}
            onHsvChange={props.onHsvChange}
            onHsvComplete={props.onHsvComplete}
            onGestureActiveChange={props.onWheelGestureChange}
            onPreset={props.onPreset}
            onApplyColor={props.onApplyColor}
          />
        </GlassCard>
      )}
      {!colorsSegments && cctAvailable && colorMode === 'cct' && (
        <GlassCard flat style={[cardStyle, styles.sliderCard]}>
          <PercentSlider
            isCard
            label={t('light.colorTemperature')}
            value={props.cctKelvin ?? 4000}
            minimum={props.cctMinimumKelvin ?? 2700}
            maximum={props.cctMaximumKelvin ?? 6500}
            suffix="K"
            track={whiteTrack}
            disabled={props.cctDisabled}
            onChange={(kelvin) => props.onCctChange?.(kelvin)}
            onComplete={(kelvin) => props.onCctComplete?.(kelvin)}
          />
          <View style={styles.captions}>
            <Text kind="detail">{t('light.warmLight')}</Text>
            <Text kind="detail">{t('light.coolLight')}</Text>
          </View>
        </GlassCard>
      )}
      {emitterControls.length > 0 && (colorsSegments || colorMode !== 'cct') && (
        <GlassCard flat style={[cardStyle, styles.sliderCard]}>
          {emitterControls.map(({ id, label, value }) => (
            <PercentSlider
              key={id}
              label={label}
              value={value}
              disabled={areEmittersLocked}
              minimumTrackTintColor={emitterTints[id].track}
              thumbTintColor={emitterTints[id].thumb}
              onChange={(percent) => props.onEmitterChange?.(id, percent)}
              onComplete={(percent) => props.onEmitterComplete?.(id, percent)}
            />
          ))}
        </GlassCard>
      )}
      {showSyncStatus && colorsSegments && !isNothingSelected && (
        <SyncLine state={props.syncState ?? 'idle'} />
      )}
    </View>
  )
}

/**
 * Stands below the component that uses it, which works because it is read at render time, after
 * the module has loaded.
 */
const noSegments: ReadonlySet<number> = new Set()
const noColors: ReadonlyMap<number, string> = new Map()
/**
 * Stands in for missing callbacks, so that the children of the segment card get a function in any
 * case.
 */
const ignore = () => {}

/** Colour texts come in two forms. */
function haveColor(
  segments: ReadonlySet<number>,
  colors: ReadonlyMap<number, string>,
  color: RgbColor | null,
): boolean {
  // Without one chosen colour there is nothing to compare, and no preset gets marked.
  if (!color) return false
  const { red, green, blue } = color
  // For pure red the second text is "rgb(255, 0, 0)". The comparison is by exact text, so the
  // spaces after the commas count.
  const texts = [rgbToHex(color), `rgb(${red}, ${green}, ${blue})`]
  // `every` is true for an empty list, hence the check on the size. A segment without a known
  // colour becomes '', which matches neither text, so one such segment is enough for false.
  return segments.size > 0 && [...segments].every((index) => texts.includes(colors.get(index) ?? ''))
}

const whiteTrack = ['#F0B45A', '#DCEEFF']
/**
 * Looked up by the emitter's id while rendering. A new kind of emitter needs an entry here, or
 * reading its `track` would throw.
 */
const emitterTints = {
  white: { track: '#FFF2D7', thumb: '#FFFFFF' },
  yellow: { track: '#FFC928', thumb: '#FFD84D' },
}

/**
 * Selects segments by touch or by pattern. Patterns and selector work with nothing selected, as
 * that is how a selection starts; the brightness slider needs at least one segment.
 */
function SegmentCard(props: LightColorControlPanelProps & { isLocked: boolean }) {
  // The panel spreads its props as it received them, so its own defaults don't arrive here and
  // have to be given again.
  const { segmentCount = 0, segmentColors = noColors, activeSegments = noSegments, isLocked } = props
  const { onSelectSegment = ignore, onSegmentGestureChange = ignore, onPattern = ignore } = props
  const t = useTx()

  return (
    <GlassCard flat style={props.borderless && styles.borderless}>
      <View style={styles.head}>
        <View style={styles.titleLine}>
          <Text kind="name" style={styles.title}>
            {t('light.selectSegments')}
          </Text>
          <View style={styles.counter}>
            <CheckSquareIcon size={16} color={darkColors.mutedStrong} />
            <Text style={styles.figures}>{`${activeSegments.size}/${segmentCount}`}</Text>
          </View>
        </View>
        <Text kind="detail">{t('light.selectSegmentsHint')}</Text>
      </View>
      <Patterns disabled={isLocked} onPattern={onPattern} />
      <View style={styles.night}>
        <SnakeSegmentSelector
          count={segmentCount}
          colors={segmentColors}
          selected={activeSegments}
          relativeBrightness={props.segmentRelativeBrightness}
          disabled={isLocked}
          onSelectionChange={onSelectSegment}
          onGestureActiveChange={onSegmentGestureChange}
        />
      </View>
      {props.segmentBrightnessAvailable && (
        <View style={styles.brightness}>
          <PercentSlider
            label={t('light.segmentBrightness')}
            value={props.segmentBrightness ?? 100}
            disabled={isLocked || activeSegments.size === 0}
            onChange={(percent) => props.onSegmentBrightness?.(percent)}
          />
        </View>
      )}
    </GlassCard>
  )
}

type PatternsProps = { disabled: boolean; onPattern: (pattern: SegmentPattern) => void }

/** Four and a half show, so that one sees that there are more. */
function Patterns({ disabled, onPattern }: PatternsProps) {
  const t = useTx()
  // Zero until the first layout has been measured; the buttons are 72 wide until then.
  const [rowWidth, setRowWidth] = useState(0)
  // A row 388 wide gives (388 - 28) / 4.5 = 80 for each button, and the row then snaps every 80 +
  // 7 = 87. It is a minimum width, so a long label can still widen its button.
  const chipWidth = rowWidth > 0 ? (rowWidth - 28) / 4.5 : 72

  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      snapToInterval={chipWidth + patternGap}
      decelerationRate="fast"
      onLayout={(event) => setRowWidth(event.nativeEvent.layout.width)}
      style={styles.patterns}
      contentContainerStyle={styles.patternsContent}
    >
      {Object.entries(segmentPatterns).map(([pattern, label]) => (
        <Pressable
          key={pattern}
          role="button"
          disabled={disabled}
          hitSlop={{ top: 4, bottom: 4 }}
          onPress={() => onPattern(pattern as SegmentPattern)}
          style={[styles.pattern, { minWidth: chipWidth }, disabled && styles.disabled]}
        >
          <Text kind="label">{t(label)}</Text>
        </Pressable>
      ))}
    </ScrollView>
  )
}

/**
 * Used for the gap between buttons and for the snapping distance, which have to agree. It must
 * stay above `styles`, which reads it while the module loads.
 */
const patternGap = 7

/**
 * The keys are also the type of the line's state, so they have to cover the values of `syncState`.
 */
const syncTexts = { idle: 'light.synced', syncing: 'light.syncing', error: 'light.syncFailed' } as const

function SyncLine({ state }: { state: keyof typeof syncTexts }) {
  const t = useTx()
  return (
    <View style={styles.sync}>
      <Text kind="detail" style={styles.grow}>
        {t('light.colorAppliesToSelection')}
      </Text>
      <Text kind="detail" color={state === 'error' ? 'danger' : 'mutedStrong'} role="status">
        {t(syncTexts[state])}
      </Text>
    </View>
  )
}

/**
 * In the pattern row, the margin of -4 at the top takes back the padding of 4 that makes room for
 * the buttons' touch area, so the row doesn't move down.
 */
const styles = StyleSheet.create({
  panel: { gap: 12 },
  card: { gap: 12, padding: 14 },
  borderless: { borderColor: 'transparent' },
  sliderCard: { gap: 0, paddingTop: 12, paddingBottom: 6 },
  head: { gap: 2, padding: 14, paddingBottom: 12 },
  titleLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12 },
  title: { flexGrow: 1 },
  counter: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  figures: { fontVariant: ['tabular-nums'] },
  captions: { flexDirection: 'row', justifyContent: 'space-between', gap: 12, paddingBottom: 8 },
  // The row cuts off the touches around its buttons where it ends.
  patterns: { flexGrow: 0, marginTop: -4, marginBottom: 10 },
  patternsContent: { gap: patternGap, paddingHorizontal: 14, paddingVertical: 4 },
  pattern: {
    minHeight: 36,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 8,
    borderRadius: radii.sm,
    backgroundColor: darkColors.cardSecondary,
    outlineOffset: -2,
  },
  disabled: { opacity: 0.42 },
  // The strip's light shines past it, to the card's edges.
  night: {
    paddingHorizontal: 11,
    paddingVertical: 8,
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  brightness: { padding: 14, paddingBottom: 4 },
  sync: { flexDirection: 'row', gap: 12, paddingHorizontal: 14 },
  grow: { flex: 1 },
})
