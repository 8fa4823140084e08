/*
 * Lets a strip be painted segment by segment with a finger, and gives the whole drawing one effect
 * and one speed. The drawing, its colours, the undo step and the sync state live in the editor's
 * store; the panel subscribes to that store, renders from it and passes touches to the editor's
 * methods. The hook that makes the editor hands it the newest props, resets it to the strip's
 * length and then loads a given design, in this order. React state holds only what concerns the
 * colour sheet, such as which of the two colours it edits.
 */
import { ArrowCounterClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowCounterClockwise'
import { ArrowsVerticalIcon } from 'phosphor-react-native/src/icons/ArrowsVertical'
import { EraserIcon } from 'phosphor-react-native/src/icons/Eraser'
import { PaintBrushIcon } from 'phosphor-react-native/src/icons/PaintBrush'
import { PaletteIcon } from 'phosphor-react-native/src/icons/Palette'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'
import { useTx } from '../../i18n'
import type { BuiltInRecipe } from '../../light-protocol'
import { useWindowSize } from '../../platform/views/window-size'
import {
  BottomSheet,
  darkColors,
  GlassCard,
  IconButton,
  Pressable,
  PrimaryButton,
  radii,
  Segments,
  Text,
} from '../../ui'
import {
  atFullValue,
  type HsvColor,
  hsvToRgb,
  isSameRgb,
  LIGHT_COLOR_PRESETS,
  type RgbColor,
  rgbToHex,
  rgbToHsv,
} from './colors'
import {
  type DoodleDesign,
  type DoodleEffect,
  doodleBackgroundSegments,
  doodleEffects,
  doodleLights,
} from './doodle-canvas'
import { type ColorTarget, createDoodleEditor, type DoodleEditor, type DoodleHost } from './doodle-editor'
import { InlineNotice } from './inline-notice'
import { LightColorPicker } from './light-color-picker'
import { PercentSlider } from './percent-slider'
import { serpentineGrid, serpentineMeasures } from './serpentine'
import { SnakeSegmentSelector } from './snake-segment-selector'
import { Swatch } from './swatch'

export type LightDoodlePanelProps = {
  /**
   * A change of this number resets the editor, and with it the drawing.
   */
  segmentCount: number
  disabled?: boolean
  /**
   * Called for touches on the strip and on the wheel in the colour sheet alike.
   */
  onGestureActiveChange?: (isActive: boolean) => void
  /** Sends what is drawn; fails when the light didn't take it. */
  onApply?: (recipe: BuiltInRecipe) => Promise<unknown>
  /**
   * Loaded only if its `segmentCount` equals the strip's. A new object is loaded again even with
   * equal contents, so a caller should keep the same object between renders; one built at every
   * render would be loaded over the drawing each time.
   */
  initialDesign?: DoodleDesign & { segmentCount: number }
  /**
   * Handed to the editor along with the design; a missing value counts as true.
   */
  restoreBackgroundFromDesign?: boolean
  /** Nothing is sent: `onDesignChange` gets every change. */
  draftOnly?: boolean
  onDesignChange?: (design: DoodleDesign) => void
}

/** A strip painted by finger, and one motion for all of it. */
export function LightDoodlePanel(props: LightDoodlePanelProps) {
  const { segmentCount, disabled = false, draftOnly = false, onGestureActiveChange } = props
  const t = useTx()
  const editor = useEditor(props, { disabled, draftOnly })
  const doodle = useStore(editor.store)
  // Names the colour whose sheet is open, or null while it is closed. Both colour rows share the
  // one sheet.
  const [target, setTarget] = useState<ColorTarget | null>(null)

  // Where a strip leaves nothing else to touch, painting would be all that a finger can do.
  const { rows } = serpentineGrid(segmentCount)
  const { height } = useWindowSize()
  // With rows 60 high, say, and a window of 800, six rows make 360 and leave enough to scroll by,
  // while seven make 420, more than 400. Then the hint and the rail appear, and the rail gets one
  // arrow for every three rows begun: three arrows for seven rows.
  const fillsScreen = rows * serpentineMeasures.paint.rowHeight > height / 2

  const backgrounds = doodleBackgroundSegments(doodle.canvas)
  // The canvas holds background segments too, and these must not look painted by hand. With 0 to 4
  // on the canvas and 3 and 4 as background, 0, 1 and 2 remain.
  const painted = new Set([...doodle.canvas.keys()].filter((index) => !backgrounds.has(index)))
  // `before` is the state to go back to; null means there is none.
  const cannotUndo = disabled || doodle.before === null
  // A plain function that returns an element, not a component. Defined as a component in here, it
  // would be a new type at each render, and React would mount the rows anew.
  const colorRow = (row: ColorTarget, label: string, color: RgbColor | null) => (
    <DoodleColorRow
      label={label}
      color={color}
      disabled={disabled}
      onColor={(chosen) => editor.chooseColor(row, chosen)}
      onOpenPicker={() => setTarget(row)}
    />
  )

  // The editor's methods are passed on as bare functions in many places below, so they have to
  // work without `this`.
  return (
    <View style={styles.panel}>
      <GlassCard flat>
        <View style={styles.section}>
          <View style={styles.head}>
            <View style={styles.titleLine}>
              <Text kind="name" style={styles.title}>
                {t('light.doodle.canvas')}
              </Text>
              <IconButton
                icon={ArrowCounterClockwiseIcon}
                variant="plain"
                size={20}
                aria-label={t('light.doodle.undo')}
                disabled={cannotUndo}
                onPress={editor.undo}
                style={[styles.undo, cannotUndo && styles.disabled]}
              />
            </View>
            <Text kind="detail">{t(draftOnly ? 'light.doodle.draftHint' : 'light.doodle.canvasHint')}</Text>
            {fillsScreen && <Text kind="detail">{t('light.doodle.scrollHint')}</Text>}
          </View>
          {colorRow('background', t('light.doodle.backgroundColor'), doodle.backgroundColor)}
          {colorRow('brush', t('light.doodle.fillColor'), doodle.brushColor)}
          <View style={styles.tools}>
            <Segments
              inset
              options={[
                { value: 'brush', label: t('light.doodle.brush'), icon: PaintBrushIcon, disabled },
                { value: 'eraser', label: t('light.doodle.eraser'), icon: EraserIcon, disabled },
              ]}
              value={doodle.tool}
              onChange={editor.chooseTool}
              style={styles.toolSegments}
            />
            <Pressable
              role="button"
              disabled={disabled}
              hitSlop={{ top: 4, bottom: 4 }}
              onPress={editor.clear}
              style={[styles.clear, disabled && styles.disabled]}
            >
              <Text kind="label" isStrong color="text">
                {t('light.doodle.clear')}
              </Text>
            </Pressable>
          </View>
        </View>
        <View style={[styles.night, fillsScreen && styles.beside]}>
          <View style={styles.canvas}>
            <SnakeSegmentSelector
              variant="paint"
              count={segmentCount}
              colors={doodleLights(doodle.canvas)}
              selected={painted}
              disabled={disabled}
              onSelectionChange={editor.paint}
              onGestureActiveChange={(isActive) => {
                // Both have to hear of the start and the end of a touch: the editor first, then
                // the caller.
                editor.touch(isActive)
                onGestureActiveChange?.(isActive)
              }}
            />
          </View>
          {fillsScreen && <ScrollRail marks={Math.ceil(rows / 3)} />}
        </View>
      </GlassCard>

      <GlassCard flat style={styles.section}>
        <Text kind="name">{t('light.doodle.directionEffect')}</Text>
        <Effects value={doodle.effect} disabled={disabled} onChange={editor.chooseEffect} />
        <PercentSlider
          label={t('light.doodle.speed')}
          value={doodle.speed}
          disabled={disabled}
          onChange={editor.showSpeed}
          onComplete={editor.changeSpeed}
        />
      </GlassCard>

      {!draftOnly && <SyncStatus state={doodle.syncState} />}

      <ColorSheet
        editor={editor}
        target={target}
        disabled={disabled}
        onClose={() => setTarget(null)}
        onGestureActiveChange={onGestureActiveChange}
      />
    </View>
  )
}

/** Beside the strip, where a finger scrolls the page as everywhere else. */
const ScrollRail = ({ marks }: { marks: number }) => (
  <View aria-hidden style={styles.rail}>
    {Array.from({ length: marks }, (_, mark) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: all are alike
      <ArrowsVerticalIcon key={mark} size={22} color={darkColors.text} />
    ))}
  </View>
)

/**
 * Makes one editor for the life of the panel and keeps it in step with the props. The order of the
 * effects matters: layout effects of a component run in the order they are written.
 */
function useEditor(props: LightDoodlePanelProps, { disabled, draftOnly }: DoodleHost) {
  const { segmentCount, initialDesign, restoreBackgroundFromDesign = true } = props
  // Holds just the two flags until the first layout effect has run; callbacks such as `onApply`
  // are not in it before that.
  const newest = useRef<DoodleHost>({ disabled, draftOnly })
  // Without a list of dependencies this runs after every render that is committed, so the editor
  // doesn't call outdated callbacks. It stands first so that `reset` and `load` already find the
  // new props. The flags come after the spread, because in `props` they may be undefined and here
  // they have their defaults.
  useLayoutEffect(() => {
    newest.current = { ...props, disabled, draftOnly }
  })
  // The function given to `useState` runs only for the first render. The editor gets a function
  // that reads the ref, not the value, and so sees the newest props whenever it asks.
  const [editor] = useState(() => createDoodleEditor(segmentCount, () => newest.current))

  // Runs on mounting and for each new length. It has to stay above the effect that loads, or it
  // would reset a design just loaded.
  useLayoutEffect(() => editor.reset(segmentCount), [editor, segmentCount])
  // If the length goes from 10 to 15, a design for 15 is loaded after the reset, while one for 10
  // is skipped and the editor stays as the reset left it.
  useLayoutEffect(() => {
    if (initialDesign?.segmentCount === segmentCount) editor.load(initialDesign, restoreBackgroundFromDesign)
  }, [editor, segmentCount, initialDesign, restoreBackgroundFromDesign])
  // Returns `close` as the clean-up without calling it. The editor stays the same one, so this is
  // for when the panel goes away.
  useEffect(() => editor.close, [editor])

  return editor
}

type DoodleColorRowProps = {
  label: string
  color: RgbColor | null
  disabled: boolean
  onColor: (color: RgbColor) => void
  onOpenPicker: () => void
}

/**
 * `color` may be null, as the background's can be: then no swatch is marked and the button to the
 * picker shows its icon without a sample.
 */
function DoodleColorRow({ label, color, disabled, onColor, onOpenPicker }: DoodleColorRowProps) {
  const t = useTx()
  return (
    <View style={styles.colorRow}>
      <Text isStrong color="text" style={styles.label}>
        {label}
      </Text>
      <View role="radiogroup" aria-label={label} style={styles.swatches}>
        {LIGHT_COLOR_PRESETS.map((preset) => {
          // The preset's name alone would be the same in both rows. The spoken label puts the
          // row's label before it, so that the two can be told apart.
          const name = t('light.presetColorA11y', { name: t(`light.presets.${preset.id}`) })
          return (
            <Swatch
              key={preset.id}
              diameter={38}
              color={rgbToHex(preset.color)}
              aria-label={`${label} · ${name}`}
              isChosen={color !== null && isSameRgb(preset.color, color)}
              disabled={disabled}
              onPress={() => onColor(preset.color)}
            />
          )
        })}
      </View>
      <Pressable
        role="button"
        aria-label={`${label} · ${t('light.colorWheel')}`}
        disabled={disabled}
        hitSlop={4}
        onPress={onOpenPicker}
        style={[styles.picker, disabled && styles.disabled]}
      >
        {color && <View style={[styles.sample, { backgroundColor: rgbToHex(color) }]} />}
        <PaletteIcon size={18} color={darkColors.mutedStrong} />
      </Pressable>
    </View>
  )
}

type EffectsProps = { value: DoodleEffect; disabled: boolean; onChange: (effect: DoodleEffect) => void }

/**
 * The choices appear in the order of the keys in `doodleEffects`, and each key needs a text under
 * `light.doodle.effects`.
 */
function Effects({ value, disabled, onChange }: EffectsProps) {
  const t = useTx()
  return (
    <View role="radiogroup" style={styles.effects}>
      {(Object.keys(doodleEffects) as DoodleEffect[]).map((effect) => {
        const isChosen = effect === value
        // While disabled, only the other choices fade, so the current effect can still be read.
        return (
          <Pressable
            key={effect}
            role="radio"
            aria-checked={isChosen}
            disabled={disabled}
            onPress={() => onChange(effect)}
            style={[styles.effect, isChosen && styles.chosenEffect, disabled && !isChosen && styles.disabled]}
          >
            <Text
              kind="label"
              isStrong={isChosen}
              color={isChosen ? 'amberText' : 'mutedStrong'}
              style={styles.centered}
            >
              {t(`light.doodle.effects.${effect}`)}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

/**
 * A failure gets a notice with an explanation; the other two states share one quiet line, in which
 * 'idle' reads as synced.
 */
function SyncStatus({ state }: { state: 'idle' | 'syncing' | 'error' }) {
  const t = useTx()
  if (state === 'error') {
    return (
      <InlineNotice
        tone="warning"
        title={t('light.doodle.syncFailed')}
        body={t('light.doodle.syncFailedBody')}
      />
    )
  }
  return (
    <Text kind="detail" role="status" style={styles.status}>
      {t(state === 'syncing' ? 'light.doodle.syncing' : 'light.doodle.synced')}
    </Text>
  )
}

type ColorSheetProps = {
  /**
   * The sheet subscribes to the editor's store itself, so colours chosen in it show at once
   * without passing through props.
   */
  editor: DoodleEditor
  /** The sheet is open while there is one. */
  target: ColorTarget | null
  disabled: boolean
  onClose: () => void
  onGestureActiveChange?: (isActive: boolean) => void
}

function ColorSheet({ editor, target, disabled, onClose, onGestureActiveChange }: ColorSheetProps) {
  const t = useTx()
  const doodle = useStore(editor.store)
  // Stops the sheet from scrolling while a finger is on the wheel; otherwise a drag up or down
  // could move the sheet too.
  const [isWheelHeld, setIsWheelHeld] = useState(false)
  // The sheet still shows it on its way out.
  const [shown, setShown] = useState<ColorTarget>('brush')
  // Follows `target` during rendering but ignores null. After editing the background, title and
  // brightness slider therefore stay in place while the sheet closes. The first value, 'brush', is
  // only there until a sheet is opened.
  if (target && target !== shown) setShown(target)

  const isBackground = shown === 'background'
  // Where no background is set, the picker starts from the last one used, so it has a colour to
  // show in either case.
  const color = isBackground ? (doodle.backgroundColor ?? doodle.lastBackgroundColor) : doodle.brushColor
  // Goes by `shown` and not by `target`, which is null while the sheet closes.
  const choose = (chosen: RgbColor) => editor.chooseColor(shown, chosen)
  // Used for changes and for completion alike. The wheel's place is worked out from the stored
  // colour by `rgbToHsv`, so no separate position has to be kept in step.
  const chooseOnWheel = (hsv: HsvColor) => choose(hsvToRgb(atFullValue(hsv)))

  return (
    <BottomSheet
      visible={target !== null}
      scrollable
      scrollEnabled={!isWheelHeld}
      title={t(isBackground ? 'light.doodle.backgroundColor' : 'light.doodle.fillColor')}
      onClose={onClose}
      contentStyle={styles.sheet}
    >
      <LightColorPicker
        selected={color}
        hsv={rgbToHsv(color)}
        disabled={disabled}
        diameter={210}
        showPresets={false}
        onHsvChange={chooseOnWheel}
        onHsvComplete={chooseOnWheel}
        onGestureActiveChange={(isActive) => {
          // Locks this sheet's scrolling and also tells the panel's caller, who may have scrolling
          // of its own to stop.
          setIsWheelHeld(isActive)
          onGestureActiveChange?.(isActive)
        }}
        onPreset={choose}
        onApplyColor={choose}
      />
      {isBackground && (
        <>
          <PercentSlider
            label={t('light.doodle.backgroundBrightness')}
            value={doodle.backgroundBrightness}
            disabled={disabled}
            onChange={editor.dimBackground}
            onComplete={editor.fillBackground}
          />
          <PrimaryButton
            kind="secondary"
            label={t('light.doodle.fillBackground')}
            disabled={disabled}
            onPress={editor.fillBackground}
          />
        </>
      )}
    </BottomSheet>
  )
}

/**
 * Each effect takes at least 30% of the row. In a row 300 wide, three of 90 and two gaps of 8 make
 * 286, and a fourth wraps; `flexGrow` then shares out the remaining 14.
 */
const styles = StyleSheet.create({
  panel: { gap: 12 },
  // Room for the wheel's light.
  sheet: { paddingTop: 24 },
  section: { gap: 12, padding: 14 },
  head: { gap: 2 },
  titleLine: { flexDirection: 'row', alignItems: 'center' },
  title: { flex: 1 },
  // However large the button is, the line is as high as its title, and the arrow in line with what is below.
  undo: { margin: -11 },
  label: { flexBasis: '100%' },
  colorRow: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
  swatches: { flexGrow: 1, flexDirection: 'row', justifyContent: 'space-between', marginLeft: -4 },
  picker: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    width: 62,
    height: 36,
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  sample: { width: 14, height: 14, borderRadius: 7 },
  tools: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  toolSegments: { flexGrow: 1 },
  clear: {
    minHeight: 42,
    justifyContent: 'center',
    paddingHorizontal: 16,
    borderRadius: radii.md,
    backgroundColor: 'rgba(160,171,180,0.14)',
  },
  // The strip's light shines past it, to the card's edges.
  night: {
    paddingHorizontal: 11,
    paddingVertical: 8,
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  beside: { flexDirection: 'row', gap: 8, paddingRight: 0 },
  canvas: { flexGrow: 1, flexShrink: 1 },
  // With the page's margin as wide as a thumb.
  rail: {
    width: 30,
    alignItems: 'center',
    justifyContent: 'space-around',
    borderTopLeftRadius: radii.md,
    borderBottomLeftRadius: radii.md,
    backgroundColor: darkColors.cardPrimary,
  },
  effects: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // Three in a row, unless large text needs more room.
  effect: {
    flexGrow: 1,
    minWidth: '30%',
    minHeight: 43,
    alignItems: 'center',
    justifyContent: 'center',
    paddingVertical: 6,
    paddingHorizontal: 4,
    borderRadius: radii.sm,
    backgroundColor: darkColors.cardSecondary,
  },
  chosenEffect: { backgroundColor: darkColors.amberSoft },
  centered: { textAlign: 'center' },
  status: { paddingHorizontal: 14 },
  disabled: { opacity: 0.42 },
})
