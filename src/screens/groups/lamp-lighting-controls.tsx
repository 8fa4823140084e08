// The app doesn't use this yet.

import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { CONTROLLER_PREVIEW_MAX_COLORS, type ControllerPreviewSettings } from '../../domain'
import { useTx } from '../../i18n'
import { rgbFromLampColor } from '../../state/lamps'
import { commonControllerLightingCapabilities, type GroupDeviceOption } from '../../state/unified-groups'
import { Notice, Text } from '../../ui'
import {
  asFullColor,
  brightnessOfNumbers,
  type HsvColor,
  LampColorControls,
  LampModeTabs,
  nextControllerColor,
  type RgbColor,
  rgbToHsv,
  SliderCard,
  TemperatureCard,
} from '../light-controls'
import { controllerGroupLightingDefault, controllerGroupLightingIsValid } from './lamp-group-lighting'
import { NothingInCommon } from './nothing-in-common'
import { useFittingChoice } from './use-fitting-choice'

type Lighting = ControllerPreviewSettings
/**
 * White is the one mode left out here, so code holding a ColorLighting can read `colors` without
 * checking the mode first.
 */
type ColorLighting = Exclude<Lighting, { mode: 'cct' }>

type LampLightingControlsProps = {
  members: readonly GroupDeviceOption[]
  value: Lighting | null
  onChange: (lighting: Lighting) => void
  onValidityChange: (isValid: boolean) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/**
 * Full red. The value stays at 1 because darkness is never kept in the colour: it is the
 * brightness of the lighting.
 */
const startOfWheel: HsvColor = { hue: 0, saturation: 1, value: 1 }

/** The look of a group of controller lamps. */
export function LampLightingControls(props: LampLightingControlsProps) {
  const { members, value, onChange, onValidityChange, onWheelGestureChange } = props
  const t = useTx()
  // Seeded once from the first stored colour and then independent of `value`. It lives here, above
  // the colour controls, so that the last colour survives a visit to white, which stores no
  // colours.
  const [wheel, setWheel] = useState(() => {
    const [first] = value && value.mode !== 'cct' ? value.colors : []
    return first ? wheelColor(first) : startOfWheel
  })
  const { brightness, color, effect, temperature } = commonControllerLightingCapabilities(members)
  const isValid = controllerGroupLightingIsValid(members, value)
  // A value that these members cannot show, say after the selection changed, is replaced by the
  // default for display. The hook below gets both the verdict and the replacement, and must be
  // called before the early return so that hooks run in the same order on each render.
  const effective = isValid ? value : controllerGroupLightingDefault(members)
  useFittingChoice({ isValid, effective, onChange, onValidityChange })
  if (!effective) return <NothingInCommon onValidityChange={onValidityChange} />

  // Brightness and speed carry over when the mode changes. The colour comes back from the wheel,
  // while white starts again at the lowest shared kelvin.
  const kept = { brightness: effective.brightness, speed: effective.speed }
  function chooseMode(mode: 'cct' | 'rgb') {
    if (mode === 'rgb') onChange({ mode: 'single', colors: [storedColor(wheel)], ...kept })
    else if (temperature) onChange({ mode: 'cct', kelvin: temperature.minimumKelvin, ...kept })
  }

  return (
    <View style={styles.controls}>
      {brightness && (
        <SliderCard
          label={t('schedule.brightness')}
          value={effective.brightness}
          minimum={1}
          onChange={(percent) => onChange({ ...effective, brightness: percent })}
        />
      )}
      {members[0]?.type === 'rgbtw' && color && temperature && (
        <LampModeTabs value={effective.mode === 'cct' ? 'cct' : 'rgb'} onChange={chooseMode} />
      )}
      {effective.mode === 'cct' ? (
        temperature && (
          <TemperatureCard
            value={effective.kelvin}
            minimum={temperature.minimumKelvin}
            maximum={temperature.maximumKelvin}
            onChange={(kelvin) => onChange({ ...effective, kelvin })}
          />
        )
      ) : (
        <ColorControls
          // One colour after white begins with the first swatch again.
          key={effective.mode === 'single' ? 'single' : 'several'}
          lighting={effective}
          hasEffects={effect}
          wheel={wheel}
          onWheel={setWheel}
          onChange={onChange}
          onWheelGestureChange={onWheelGestureChange}
        />
      )}
      <Text kind="detail">{t('unifiedGroup.saveHint')}</Text>
    </View>
  )
}

type ColorControlsProps = {
  lighting: ColorLighting
  hasEffects: boolean
  wheel: HsvColor
  onWheel: (color: HsvColor) => void
  onChange: (lighting: Lighting) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/**
 * The parent's key mounts this anew when the lighting passes between one colour and several, which
 * resets the chosen swatch and the duplicate notice. What has to outlast that, such as the wheel,
 * belongs to the parent.
 */
function ColorControls(props: ColorControlsProps) {
  const { lighting, hasEffects, wheel, onWheel, onChange, onWheelGestureChange } = props
  const t = useTx()
  const [chosenIndex, setChosenIndex] = useState(0)
  const [isDuplicate, setIsDuplicate] = useState(false)
  const { mode, colors } = lighting
  // Stored saturation runs from 0 to 100 but the swatches are computed from 0 to 1, so 80 becomes
  // 0.8.
  const swatches = colors.map(({ hue, saturation }) => asFullColor({ hue, saturation: saturation / 100 }))
  // The list can be shorter than when the swatch was chosen: index 2 with two colours left becomes
  // 1. An empty list would give -1, so lookups by this index have to cope with undefined.
  const index = Math.min(chosenIndex, swatches.length - 1)

  // Edits to the lighting go through here, so that the duplicate notice disappears with each of
  // them. Without a second argument the clamped index stays chosen.
  function change(next: Lighting, nextIndex = index) {
    setIsDuplicate(false)
    setChosenIndex(nextIndex)
    onChange(next)
  }

  // Going to one colour keeps the chosen swatch and drops the rest: with three colours and index
  // 2, only the third remains and it becomes index 0. The wheel moves to it too, so wheel and
  // lighting agree.
  function chooseEffect(next: ColorLighting['mode']) {
    const chosen = colors[index]
    const kept = next === 'single' && chosen ? [chosen] : colors
    if (next === 'single' && chosen) onWheel(wheelColor(chosen))
    // A cycle needs something to move between, so a lone colour gets a second one. If no further
    // colour is found, the list stays as it is.
    const second = next === 'cycle' && kept.length < 2 ? nextControllerColor(swatches, wheel) : null
    change({ ...lighting, mode: next, colors: second ? [...kept, storedColor(second)] : kept }, 0)
  }

  // Choosing a swatch only moves the marker and the wheel. The lighting is unchanged, so onChange
  // is not called.
  function select(next: number) {
    const swatch = swatches[next]
    if (!swatch) return
    setChosenIndex(next)
    onWheel(rgbToHsv(rgbFromLampColor(swatch)))
    setIsDuplicate(false)
  }

  function add(color?: RgbColor) {
    // Without an argument the next colour is worked out from the swatches and the wheel. Null
    // means none was found, which is shown as a duplicate.
    const candidate = color ? rgbToHsv(color) : nextControllerColor(swatches, wheel)
    if (!candidate) return setIsDuplicate(true)
    // Compared as hex, so two slightly different hues that end in the same hex count as one
    // colour. A known colour is selected instead of being added twice.
    const known = swatches.findIndex(({ hex }) => hex === asFullColor(candidate).hex)
    if (known >= 0) {
      setChosenIndex(known)
      setIsDuplicate(false)
    } else if (colors.length < CONTROLLER_PREVIEW_MAX_COLORS) {
      // The old length is the place of the new colour: with two colours the third lands at index
      // 2. When the list is full, the branch below returns before the wheel moves.
      change({ ...lighting, colors: [...colors, storedColor(candidate)] }, colors.length)
    } else {
      return
    }
    onWheel(candidate)
  }

  // With one colour the pick is written to the lighting at once. With several it only moves the
  // wheel, and the colour joins the list through `add`.
  function commit(color: RgbColor, brightness = lighting.brightness) {
    const picked = rgbToHsv(color)
    onWheel(picked)
    if (mode === 'single') change({ ...lighting, brightness, colors: [storedColor(picked)] })
  }
  /** The group's brightness tells how dark one colour is. */
  function takeNumbers(color: RgbColor) {
    const [shown] = swatches
    if (mode !== 'single' || !shown) return commit(color)
    // Typed numbers hold both a colour and its darkness, so the brightness is derived from them
    // and the colour is stored without it.
    const brightness = brightnessOfNumbers(color, rgbFromLampColor(shown), lighting.brightness)
    if (brightness > 0) return commit(color, brightness)
    // Black has no hue to store. The present colour stays and brightness drops to 1, the lowest
    // the slider allows.
    change({ ...lighting, brightness: 1 })
  }

  return (
    <>
      <LampColorControls
        effect={mode === 'single' ? 'static' : mode}
        hasEffects={hasEffects}
        speed={lighting.speed}
        colors={swatches}
        selectedIndex={index}
        hsv={wheel}
        onEffect={(effect) => chooseEffect(effect === 'static' ? 'single' : effect)}
        onSpeed={(speed) => change({ ...lighting, speed })}
        onSelect={select}
        onRemove={(removed) =>
          change({ ...lighting, colors: colors.filter((_, place) => place !== removed) }, 0)
        }
        onAdd={add}
        onHsvChange={onWheel}
        onCommit={(color) => commit(color)}
        onNumbers={takeNumbers}
        onWheelGestureChange={onWheelGestureChange}
      />
      {isDuplicate && <Notice title={t('mcl.duplicateColor')} />}
    </>
  )
}

const wheelColor = ({ hue, saturation }: ColorLighting['colors'][number]): HsvColor => ({
  hue,
  saturation: saturation / 100,
  value: 1,
})

/**
 * Inverse of wheelColor: 0.5 is stored as 50, and the wheel's value is dropped.
 */
const storedColor = ({ hue, saturation }: HsvColor) => ({ hue, saturation: saturation * 100 })

const styles = StyleSheet.create({
  controls: { gap: 12 },
})
