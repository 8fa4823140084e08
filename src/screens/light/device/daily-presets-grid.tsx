/*
 * Draws the daily presets as pictures to choose from, in the order of their list. It keeps no
 * state: the parent says which one is selected and learns of a press through onPreset.
 */
import { useTx } from '../../../i18n'
import { PictureChoice, PictureChoices } from '../../light-controls'
import { DAILY_LIGHT_PRESETS, type DailyLightPreset } from '../daily-presets'
import { dailyPresetPictures } from './daily-preset-pictures'

type DailyPresetsGridProps = {
  /**
   * Null, or an id that isn't in the list, marks none.
   */
  selectedId: string | null
  /** The selected one is on its way to the light. */
  isPending: boolean
  isOn: boolean
  disabled: boolean
  onPreset: (preset: DailyLightPreset) => void
}

/** A look for each usual evening. */
export function DailyPresetsGrid(props: DailyPresetsGridProps) {
  const { selectedId, isPending, isOn, disabled, onPreset } = props
  const t = useTx()
  return (
    <PictureChoices>
      {DAILY_LIGHT_PRESETS.map((preset) => {
        // With the light off a selected preset is marked only while pending: isOn false and
        // isPending true gives a marked, busy picture.
        const isChosen = preset.id === selectedId && (isOn || isPending)
        return (
          <PictureChoice
            key={preset.id}
            picture={dailyPresetPictures[preset.id]}
            name={t(`rudidevLight.dailyPresets.${preset.id}`)}
            note={`${preset.brightness}%`}
            isChosen={isChosen}
            isBusy={isChosen && isPending}
            disabled={disabled}
            onPress={() => onPreset(preset)}
          />
        )
      })}
    </PictureChoices>
  )
}
