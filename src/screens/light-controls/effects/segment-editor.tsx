import { useState } from 'react'
import type { StripSegmentDesign } from '../../../domain'
import { hsvToRgb, LIGHT_COLOR_PRESETS, type RgbColor, rgbToHsv } from '../colors'
import { LightColorControlPanel } from '../light-color-control-panel'
import { segmentsOfPattern } from '../segment-patterns'
import { useNewest } from '../use-newest'
import type { DesignEditorProps } from './cloud-strip-design-editor'
import { paintSegments, segmentColors, segmentPercents } from './segment-design'

const warmGold: RgbColor = LIGHT_COLOR_PRESETS[1].color

type Brush = { selected: ReadonlySet<number>; color: RgbColor; brightness: number }

/** Fixed colours on single segments. */
export function SegmentEditor(props: Omit<DesignEditorProps<StripSegmentDesign>, 'isNewDesign'>) {
  const { value, disabled, onChange, onGestureActiveChange } = props
  const [brush, setBrush] = useState<Brush>({ selected: new Set(), color: warmGold, brightness: 100 })
  const { segmentCount } = value
  // One touch can report several segments, and a colour right after them.
  const brushes = useNewest(brush, setBrush)
  const designs = useNewest(value, onChange)

  const select = (choose: (selected: ReadonlySet<number>) => ReadonlySet<number>) =>
    brushes.change({ ...brushes.newest.current, selected: choose(brushes.newest.current.selected) })

  function paint(change: Partial<Brush>) {
    if (disabled) return
    const next = { ...brushes.newest.current, ...change }
    brushes.change(next)
    const { selected, color, brightness } = next
    if (selected.size > 0) {
      designs.change(paintSegments(designs.newest.current, selected, color, brightness))
    }
  }
  const paintColor = (color: RgbColor) => paint({ color })

  return (
    <LightColorControlPanel
      scope="segments"
      showScopeTabs={false}
      showSyncStatus={false}
      segmentAvailable
      segmentBrightnessAvailable
      segmentCount={segmentCount}
      segmentColors={segmentColors(value)}
      segmentRelativeBrightness={segmentPercents(value)}
      selected={brush.color}
      hsv={rgbToHsv(brush.color)}
      activeSegments={brush.selected}
      segmentBrightness={brush.brightness}
      disabled={disabled}
      onPreset={paintColor}
      onApplyColor={paintColor}
      onHsvChange={(hsv) => paintColor(hsvToRgb(hsv))}
      onHsvComplete={(hsv) => paintColor(hsvToRgb(hsv))}
      onWheelGestureChange={onGestureActiveChange}
      onSelectSegment={(index, isSelected) =>
        select((selected) => {
          const next = new Set(selected)
          if (isSelected) next.add(index)
          else next.delete(index)
          return next
        })
      }
      onSegmentGestureChange={onGestureActiveChange}
      onSegmentBrightness={(brightness) => paint({ brightness })}
      onPattern={(pattern) => select((selected) => segmentsOfPattern(pattern, segmentCount, selected))}
    />
  )
}
