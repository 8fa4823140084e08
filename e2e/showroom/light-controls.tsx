/*
 * Mounts the light controls on separate pages, each with the state that a real screen would have
 * to hold for them. Controls report through callbacks, the page updates its state, and the new
 * values flow back as props. Some callbacks also write into texts with a `testID`, where the order
 * and number of calls can be read. Nothing is sent to a device: recipes, colors and the music's
 * volume are made up here.
 */
import { useEffect, useState } from 'react'
import { Animated, StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import {
  BUILTIN_EFFECT_PROTOCOL,
  type BuiltInEffect,
  type BuiltInRecipe,
  type DiyRecipeMode,
  LIGHT_SCENE_CATALOG,
} from '../../src/light-protocol'
import {
  CapabilityTabs,
  DeviceConnectionBadge,
  EffectPreview,
  type HsvColor,
  hsvToRgb,
  InlineNotice,
  LightColorControlPanel,
  type LightColorMode,
  LightColorPicker,
  type LightColorScope,
  type LightControlMode,
  LightDoodlePanel,
  LightEffectTools,
  type LightMusicEffect,
  LightMusicPanel,
  type LightMusicSource,
  type LightSceneFilter,
  LightScenesPanel,
  lightControlModes,
  lightEmitterControls,
  OperationProgress,
  PercentSlider,
  type RgbColor,
  rgbToHex,
  rgbToHsv,
  SegmentCanvas,
  type SegmentPattern,
  SnakeSegmentSelector,
  segmentsOfPattern,
} from '../../src/screens/light-controls'
import { LightDiyEditorPanel } from '../../src/screens/light-controls/diy/light-diy-editor-panel'
import { SavedEffectActions } from '../../src/screens/light-controls/effects/saved-effect-actions'
import { darkColors, GlassCard, PrimaryButton, Section, Text } from '../../src/ui'

/**
 * The sliders for sensitivity and intensity share `percent`, so the disabled one follows the first
 * without taking input itself. The temperature slider has its own value and range, from 2700 to
 * 6500.
 */
export function LightSliders() {
  const t = useTx()
  const [percent, setPercent] = useState(55)
  const [kelvin, setKelvin] = useState(4000)
  // Keeps every completed value rather than the last one, so a completion reported twice would
  // show. Dragging alone adds nothing.
  const [completed, setCompleted] = useState<number[]>([])
  const [mode, setMode] = useState<LightControlMode>('color')

  return (
    <>
      <Section title="PercentSlider">
        <GlassCard flat style={styles.card}>
          <PercentSlider
            label={t('light.sensitivity')}
            value={percent}
            onChange={setPercent}
            onComplete={(value) => setCompleted((before) => [...before, value])}
          />
          <Text testID="completed">{completed.join(' ')}</Text>
          <PercentSlider
            isCard
            label={t('light.colorTemperature')}
            value={kelvin}
            minimum={2700}
            maximum={6500}
            suffix="K"
            track={['#F0B45A', '#DCEEFF']}
            onChange={setKelvin}
          />
          <PercentSlider disabled label={t('light.intensity')} value={percent} onChange={setPercent} />
        </GlassCard>
      </Section>
      <Section title="Capability tabs">
        <CapabilityTabs options={lightControlModes({ musicMode: true })} value={mode} onChange={setMode} />
      </Section>
      <Section title="InlineNotice">
        <View style={styles.list}>
          <InlineNotice title={t('light.cloudMusicFixedTitle')} body={t('light.cloudMusicFixedBody')} />
          <InlineNotice
            tone="warning"
            title={t('light.doodle.syncFailed')}
            body={t('light.doodle.syncFailedBody')}
          />
        </View>
      </Section>
      <Section title="Operation progress">
        <OperationProgress state="idle" />
        <OperationProgress state="idle" message={t('light.synced')} />
        <OperationProgress state="working" message={t('light.syncingColor')} />
        <OperationProgress state="confirmed" message={t('light.synced')} />
        <OperationProgress state="ambiguous" message={t('light.unconfirmed')} />
      </Section>
      <Section title="Connection badge">
        <View style={styles.badges}>
          {(['connecting', 'ready', 'reconnecting', 'disconnected', 'error'] as const).map((state) => (
            <DeviceConnectionBadge key={state} state={state} />
          ))}
        </View>
      </Section>
    </>
  )
}

/**
 * The same color as #4E91DC in `stripColors`: 78, 145 and 220 are 4E, 91 and DC.
 */
const lakeBlue = { red: 78, green: 145, blue: 220 }

/**
 * The color is held as HSV and turned into RGB for display. A color with no saturation keeps its
 * hue that way, whereas RGB has no place for it and the wheel's marker would lose its direction.
 * Presets and applied colors arrive as RGB and pass through `choose`.
 */
export function LightColors() {
  const [hsv, setHsv] = useState<HsvColor>(rgbToHsv(lakeBlue))
  // A running record of the picker's callbacks: a drag to hue 90 leaves 'down done 90 up', which
  // shows that the color completes before the gesture is reported as over.
  const [reports, setReports] = useState<string[]>([])
  const report = (text: string) => setReports((before) => [...before, text])
  const choose = (color: RgbColor) => setHsv(rgbToHsv(color))

  return (
    <>
      <Section title="LightColorPicker">
        <GlassCard flat style={styles.card}>
          <LightColorPicker
            selected={hsvToRgb(hsv)}
            hsv={hsv}
            onHsvChange={setHsv}
            onHsvComplete={(color) => report(`done ${Math.round(color.hue)}`)}
            onGestureActiveChange={(isActive) => report(isActive ? 'down' : 'up')}
            onPreset={choose}
            onApplyColor={choose}
          />
          <Text testID="reports">{reports.join(' ')}</Text>
        </GlassCard>
      </Section>
      <Section title="disabled">
        <GlassCard flat style={styles.card}>
          <LightColorPicker
            disabled
            borderless
            diameter={146}
            selected={lakeBlue}
            hsv={rgbToHsv(lakeBlue)}
            onHsvChange={setHsv}
            onHsvComplete={setHsv}
            onPreset={choose}
            onApplyColor={choose}
          />
        </GlassCard>
      </Section>
    </>
  )
}

/**
 * Pairs of index and color, ready for `new Map`. There are 6 + 4 + 4 = 14 of them for the panel's
 * 15 segments, so index 14 starts with no color of its own.
 */
const stripColors = ['#E5A34F', '#E5A34F', '#E5A34F', '#DF604B', '#DF604B', '#DF604B']
  .concat(Array(4).fill('#7751D8'), Array(4).fill('#4E91DC'))
  .map((color, index) => [index, color] as const)

/** Chosen segments, changed as a screen has to: each time from the newest choice. */
function useSelection(first: number[]) {
  // The set given here counts only at the first render; later values of `first` are ignored.
  const [selected, setSelected] = useState<ReadonlySet<number>>(new Set(first))
  const select = (index: number, isSelected: boolean) =>
    setSelected((before) => {
      // React compares by identity, so adding to the old set and returning it would not redraw.
      // Working from `before` matters during a quick stroke: selecting 1 and then 2 ahead of the
      // next render yields both, whereas reading the rendered set would lose the first.
      const next = new Set(before)
      if (isSelected) next.add(index)
      else next.delete(index)
      return next
    })
  // `setSelected` is handed out as well because a pattern replaces the whole choice in one step.
  return { selected, select, setSelected }
}

/**
 * The panel, the snake selectors and the canvas all draw from the same `colors`, so painting in
 * the panel recolors every one of them. The panel and the snake selectors share one selection too,
 * with indexes beyond a selector's count simply belonging to the longer strip. The canvas keeps
 * its own selection.
 */
export function LightSegments() {
  const [scope, setScope] = useState<LightColorScope>('segments')
  const [mode, setMode] = useState<LightColorMode>('rgb')
  // The same color as #7751D8, which the strip has at indexes 6 to 9. Those are also chosen at the
  // start, so wheel, strip and selection agree before the first touch.
  const [hsv, setHsv] = useState<HsvColor>(rgbToHsv({ red: 119, green: 81, blue: 216 }))
  const [colors, setColors] = useState(new Map(stripColors))
  // One value for all chosen segments: at 80, indexes 6 to 9 get 80 and the other entries of
  // `colors` get 100. It is not stored for each segment, so one that leaves the selection goes
  // back to 100.
  const [brightness, setBrightness] = useState(80)
  const [kelvin, setKelvin] = useState(4000)
  // The keys match the emitter names passed to `lightEmitterControls`, because a change is written
  // back under the `id` that the control reports.
  const [levels, setLevels] = useState({ white: 40, yellow: 20 })
  // Indexes count from 0, so these are the segments labelled 7 to 10.
  const { selected, select, setSelected } = useSelection([6, 7, 8, 9])
  const grid = useSelection([1, 2])
  // Set by the wheel and by the segments alike, and printed as 'held' or 'free'. A control that
  // vanished without reporting the end of its gesture would leave it at 'held'.
  const [isHeld, setIsHeld] = useState(false)

  // Moves the wheel and recolors the chosen segments in one go. The map is copied, because
  // changing it in place would give React the same object and no redraw. With nothing chosen only
  // the wheel changes. It serves both the running and the completed change, which does no harm,
  // since painting the same color twice gives the same map.
  function paint(color: HsvColor) {
    setHsv(color)
    setColors((before) => {
      const next = new Map(before)
      for (const index of selected) next.set(index, rgbToHex(hsvToRgb(color)))
      return next
    })
  }
  // Presets and typed colors come as RGB; converting them first lets them take the same path as
  // the wheel.
  const paintRgb = (color: RgbColor) => paint(rgbToHsv(color))

  return (
    <>
      <Section title="Color control panel">
        <LightColorControlPanel
          scope={scope}
          onScope={setScope}
          selected={hsvToRgb(hsv)}
          hsv={hsv}
          emitterControls={lightEmitterControls(['white', 'yellow'], levels)}
          colorMode={mode}
          cctAvailable
          cctKelvin={kelvin}
          segmentAvailable
          segmentCount={15}
          segmentColors={colors}
          segmentRelativeBrightness={
            new Map([...colors.keys()].map((index) => [index, selected.has(index) ? brightness : 100]))
          }
          segmentBrightness={brightness}
          segmentBrightnessAvailable
          activeSegments={selected}
          syncState="idle"
          disabled={false}
          onColorMode={setMode}
          onCctChange={setKelvin}
          onHsvChange={paint}
          onHsvComplete={paint}
          onWheelGestureChange={setIsHeld}
          onPreset={paintRgb}
          onApplyColor={paintRgb}
          onEmitterChange={(id, value) => setLevels((before) => ({ ...before, [id]: value }))}
          onEmitterComplete={() => {}}
          onSelectSegment={select}
          onSegmentGestureChange={setIsHeld}
          onSegmentBrightness={setBrightness}
          onPattern={(pattern: SegmentPattern) =>
            setSelected((before) => segmentsOfPattern(pattern, 15, before))
          }
        />
      </Section>
      <Text testID="gesture">{isHeld ? 'held' : 'free'}</Text>
      <Section title="Snake segment selector">
        <View style={styles.list}>
          {[1, 3, 6, 7].map((count) => (
            <GlassCard key={count} flat style={styles.night}>
              <SnakeSegmentSelector
                count={count}
                variant={count === 7 ? 'paint' : 'selection'}
                disabled={count === 3}
                colors={colors}
                selected={selected}
                onSelectionChange={select}
              />
            </GlassCard>
          ))}
        </View>
      </Section>
      <Section title="SegmentCanvas">
        <SegmentCanvas
          count={20}
          colors={colors}
          selected={grid.selected}
          onToggle={(index) => grid.select(index, !grid.selected.has(index))}
          onSet={grid.select}
        />
      </Section>
    </>
  )
}

/**
 * Records how many ranges each call of `onApply` brings, one number for each call. The handler is
 * async and resolves without waiting for anything, so the panel gets a successful result straight
 * away.
 */
export function LightDoodles() {
  const [sent, setSent] = useState<number[]>([])
  return (
    <Section title="LightDoodlePanel">
      <LightDoodlePanel
        segmentCount={15}
        onApply={async ({ ranges }) => setSent((before) => [...before, ranges.length])}
      />
      <Text testID="sent">{sent.join(' ')}</Text>
    </Section>
  )
}

/**
 * Both panels use the same state and handlers, so starting or tuning one changes the other as
 * well. The second one overrides the source, the capabilities and the snapshot after the spread;
 * placed before `{...panel}`, its source would be replaced by the shared one.
 */
export function LightMusic() {
  const [source, setSource] = useState<LightMusicSource>('phone-microphone')
  const [effect, setEffect] = useState<LightMusicEffect>('rhythm')
  const [sensitivity, setSensitivity] = useState(70)
  const [intensity, setIntensity] = useState(55)
  const [active, setActive] = useState(false)
  const [volume, setVolume] = useState(0)

  // Plays an invented beat while `active` is set. Only a change of `active` restarts the effect;
  // `volume` is written but never read here, so the ticks don't rebuild the timer.
  useEffect(() => {
    if (!active) return
    let beat = 0
    const timer = setInterval(() => {
      // Counts before reading, so the first tick shows the second entry, 0.5, and 0.82 comes with
      // the tenth. At 100 ms for each tick the pattern repeats every second.
      beat += 1
      setVolume([0.82, 0.5, 0.24, 0.95, 0.6, 0.3, 0.7, 0.4, 0.2, 0.5][beat % 10] ?? 0)
    }, 100)
    // Runs when the music stops and when the page goes away; without it the timer would go on
    // setting state.
    return () => clearInterval(timer)
  }, [active])

  const panel = {
    source,
    sensitivity,
    intensity,
    active,
    effect,
    disabled: false,
    onSource: setSource,
    onSensitivity: setSensitivity,
    onIntensity: setIntensity,
    onEffect: setEffect,
    onStart: () => setActive(true),
    onStop: () => setActive(false),
    onOpenSettings: () => {},
    onOpenAdvanced: () => {},
  }
  // `volume` keeps its last value after a stop, so the analysis is set to null then; otherwise the
  // panel would go on receiving a level from music that has ended.
  const snapshot = {
    state: 'streaming',
    latestAnalysis: active ? { volume } : null,
    permanentlyDenied: false,
  }

  return (
    <Section title="LightMusicPanel">
      <View style={styles.list}>
        <LightMusicPanel {...panel} capabilities={{ phoneMusicInput: true }} snapshot={snapshot} />
        <LightMusicPanel
          {...panel}
          capabilities={{ phoneMusicInput: false }}
          source="controller-microphone"
          fixedTemplateOnly
          isEffectAvailable={(name) => name !== 'rolling'}
          snapshot={{ state: 'permissionDenied', permanentlyDenied: true }}
        />
      </View>
    </Section>
  )
}

/**
 * Both panels share the filter, so choosing one in the empty panel also changes the full one. The
 * scene with the key 'fire' is reported as unavailable, which shows that state among the usable
 * ones.
 */
export function LightScenes() {
  const [filter, setFilter] = useState<LightSceneFilter>('recommended')
  const [selected, setSelected] = useState(LIGHT_SCENE_CATALOG[0])
  return (
    <>
      <Section title="LightScenesPanel">
        <LightScenesPanel
          rudidev
          scenes={LIGHT_SCENE_CATALOG}
          filter={filter}
          selected={selected}
          isSceneAvailable={(scene) => scene.key !== 'fire'}
          onFilter={setFilter}
          onApply={setSelected}
        />
      </Section>
      <Section title="empty">
        <LightScenesPanel scenes={[]} filter={filter} onFilter={setFilter} onApply={setSelected} />
      </Section>
    </>
  )
}

/**
 * Five colors that differ only in `value1`. `as const` keeps `source` as the literal 'hsb', where
 * a plain object would widen it to `string` and no longer fit a recipe's colors.
 */
const sea = [31000, 38600, 42000, 47000, 53000].map(
  (value1) => ({ source: 'hsb', value1, value2: 190, brightness: 240 }) as const,
)

/**
 * Draws each effect once for every variant. Variants count from 0 up to and including
 * `maximumVariant`, hence the length of one more: a maximum of 4 gives five previews.
 */
export function LightEffects() {
  const t = useTx()
  // The initializer function makes the animated value once and keeps it across renders. All
  // previews share it, and nothing on this page moves it, so they stand still at the position for
  // 0.
  const [progress] = useState(() => new Animated.Value(0))
  // `Object.entries` turns the keys into plain strings, which is why the effect is cast further
  // down. The cast to 'fade' only satisfies the type of the translation key; at run time the real
  // name is looked up.
  const effects = Object.entries(BUILTIN_EFFECT_PROTOCOL).filter(([effect]) => effect !== 'doodle')
  return (
    <Section title="EffectPreview">
      {effects.map(([effect, { maximumVariant }]) => (
        <View key={effect} style={styles.effect}>
          <Text kind="detail">{t(`light.diy.effectNames.${effect as 'fade'}`)}</Text>
          <View style={styles.previews}>
            {Array.from({ length: maximumVariant + 1 }, (_, variant) => (
              <EffectPreview
                // biome-ignore lint/suspicious/noArrayIndexKey: a variant is its number
                key={variant}
                unit={{ effect: effect as BuiltInEffect, variant, direction: 'forward', colors: sea }}
                progress={progress}
              />
            ))}
          </View>
        </View>
      ))}
    </Section>
  )
}

/**
 * Serves as the starting recipe of the editor and as the fixed one of the read-only editor, so it
 * must not be changed in place.
 */
const seaWave: BuiltInRecipe = {
  loopType: 'loop',
  scope: 'wholeEndpoint',
  units: [
    { effect: 'wave', variant: 4, speed: 35, intensity: 65, direction: 'forward', paletteId: 0, colors: sea },
  ],
  ranges: [],
}

/**
 * Edits replace the recipe in state and leave `seaWave` alone, so the read-only editor keeps
 * showing the original. The last group of saved-effect actions gets no `onDelete`, which shows it
 * without a way to delete.
 */
export function LightRecipes() {
  // Mode and recipe are kept in one object because the editor reports them together; one update
  // then replaces both, and the object can be spread as props.
  const [edited, setEdited] = useState<{ mode: DiyRecipeMode; recipe: BuiltInRecipe }>({
    mode: 'simple',
    recipe: seaWave,
  })
  // A plain function called while rendering, not a component, so it must not use hooks. The
  // content receives `close` and hands it to its button, which lets the content shut the tools
  // that opened it.
  const tools = (label: string, state: { busy?: boolean; attention?: boolean }) => (
    <LightEffectTools
      {...state}
      compact
      scopeKey="showroom"
      label={label}
      actionLabel={label}
      renderContent={(close) => <PrimaryButton label="Done" onPress={close} />}
    />
  )
  return (
    <>
      <Section title="LightDiyEditorPanel">
        <LightDiyEditorPanel {...edited} onChange={(mode, recipe) => setEdited({ mode, recipe })} />
      </Section>
      <Section title="read-only">
        <LightDiyEditorPanel readOnly mode="simple" recipe={seaWave} onChange={() => {}} />
      </Section>
      <Section title="LightEffectTools">
        {tools('At rest', {})}
        {tools('Busy', { busy: true })}
        {tools('Needs attention', { attention: true })}
      </Section>
      <Section title="SavedEffectActions">
        <View style={styles.badges}>
          <SavedEffectActions
            name="Porch"
            disabled={false}
            applying={false}
            onApply={() => {}}
            onDelete={() => {}}
          />
          <SavedEffectActions name="Porch" disabled={false} applying onApply={() => {}} onDelete={() => {}} />
          <SavedEffectActions name="Porch" disabled applying={false} onApply={() => {}} />
        </View>
      </Section>
    </>
  )
}

/**
 * `night` takes its background from the dark palette by name, so the selectors stand on a dark
 * card whatever theme the rest of the page shows.
 */
const styles = StyleSheet.create({
  list: { gap: 12 },
  card: { gap: 12, padding: 14 },
  night: { padding: 11, overflow: 'hidden', backgroundColor: darkColors.cardSecondary },
  badges: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  effect: { gap: 4, marginBottom: 8 },
  previews: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
})
