/*
 * Connects the colour panel to a painting of single segments. The design belongs to the parent,
 * while the chosen segments and the brush are state of the editor. Choosing segments can change
 * the brush, and changing the brush repaints the chosen segments through onChange. Both values are
 * read and changed through useNewest, so that calls within one touch build on each other and not
 * on the last render.
 */
import { useState } from 'react'
import type { StripSegmentDesign } from '../../../domain'
import { atFullValue, type HsvColor, hsvToRgb, LIGHT_COLOR_PRESETS, type RgbColor, rgbToHsv } from '../colors'
import { LightColorControlPanel } from '../light-color-control-panel'
import { segmentsOfPattern } from '../segment-patterns'
import { useNewest } from '../use-newest'
import type { DesignEditorProps } from './cloud-strip-design-editor'
import {
  colorSegments,
  dimSegments,
  lookOfSegments,
  type SegmentBrush,
  segmentColors,
  segmentPercents,
} from './segment-design'

const warmGold: RgbColor = LIGHT_COLOR_PRESETS[1].color

type Tools = SegmentBrush & { selected: ReadonlySet<number> }

/** Fixed colours on single segments. */
export function SegmentEditor(props: Omit<DesignEditorProps<StripSegmentDesign>, 'isNewDesign'>) {
  const { value, disabled, onChange, onGestureActiveChange } = props
  const [tools, setTools] = useState<Tools>({ selected: new Set(), color: warmGold, brightness: 100 })
  const { segmentCount } = value
  // One touch can report several segments, and a colour right after them.
  const newestTools = useNewest(tools, setTools)
  const designs = useNewest(value, onChange)

  function select(choose: (selected: ReadonlySet<number>) => ReadonlySet<number>) {
    const before = newestTools.newest.current
    const selected = choose(before.selected)
    // When none of the chosen segments is painted, lookOfSegments gives null; spreading that adds
    // nothing and the brush stays as it was.
    newestTools.change({ ...before, ...lookOfSegments(designs.newest.current, selected), selected })
  }

  // The change is merged into the newest brush before painting, so dimSegments has a colour for
  // dark segments and colorSegments a brightness for them.
  function paint(change: Partial<SegmentBrush>, paintSegments: typeof colorSegments) {
    if (disabled) return
    const next = { ...newestTools.newest.current, ...change }
    // The brush changes even when nothing is chosen, so a colour can be picked first and used on
    // dark segments chosen later.
    newestTools.change(next)
    if (next.selected.size > 0) {
      designs.change(paintSegments(designs.newest.current, next.selected, next))
    }
  }
  // Whoever chooses a colour wants to see it.
  const paintColor = (color: RgbColor) =>
    paint({ color, brightness: newestTools.newest.current.brightness || 100 }, colorSegments)
  // The wheel's colour is brought to full value, as brightness is kept apart in percent. Moves and
  // the end of a drag both come here, so the design follows the finger.
  const paintFromWheel = (hsv: HsvColor) => paintColor(hsvToRgb(atFullValue(hsv)))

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
      selected={tools.color}
      hsv={rgbToHsv(tools.color)}
      activeSegments={tools.selected}
      segmentBrightness={tools.brightness}
      disabled={disabled}
      onPreset={paintColor}
      onApplyColor={paintColor}
      onHsvChange={paintFromWheel}
      onHsvComplete={paintFromWheel}
      onWheelGestureChange={onGestureActiveChange}
      onSelectSegment={(index, isSelected) =>
        select((selected) => {
          // Copied, because the selection is held in React state and changing it in place would
          // alter the state before it too.
          const next = new Set(selected)
          if (isSelected) next.add(index)
          else next.delete(index)
          return next
        })
      }
      onSegmentGestureChange={onGestureActiveChange}
      onSegmentBrightness={(brightness) => paint({ brightness }, dimSegments)}
      onPattern={(pattern) => select((selected) => segmentsOfPattern(pattern, segmentCount, selected))}
    />
  )
}
