// The lighting of a lamp or a group as two people may change it at once: one its brightness, the other its colours.

import type { ControllerPreviewSettings } from '../../../domain'
import { tx } from '../../../i18n'
import type { MultiChannelLamp } from '../../../state/lamps'
import type { BothChanged } from '../../both-changed-sheet'
import type { Dispute } from '../../merge-edits'
import { applyControllerPreviewSelection, controllerPreviewForPatch } from '../source/lamp-lighting'
import { appearanceOf, createLampDraft, draftedLamp } from './lamp-draft'

type Look<Settings> = Settings extends unknown ? Omit<Settings, 'brightness' | 'speed'> : never

export type LightingForm = { brightness: number; speed: number; look: Look<ControllerPreviewSettings> }

export const lightingFormOf = ({ brightness, speed, ...look }: ControllerPreviewSettings): LightingForm => ({
  brightness,
  speed,
  look,
})

export const settingsOfForm = ({ look, ...levels }: LightingForm) =>
  ({ ...look, ...levels }) as ControllerPreviewSettings

/** What the controls give for these settings as long as nobody touches them: their colours have fewer steps. */
export function asControlled(
  lamp: MultiChannelLamp,
  settings: ControllerPreviewSettings,
): ControllerPreviewSettings {
  const hasWhite = lamp.temperatureRange !== undefined
  const shown = applyControllerPreviewSelection(lamp, settings)
  const patch = appearanceOf(draftedLamp(shown, createLampDraft(shown), hasWhite), hasWhite)
  return patch ? controllerPreviewForPatch(shown, patch) : settings
}

export function describeLightingDispute({ field, mine, theirs }: Dispute<LightingForm>): BothChanged {
  // No words tell one set of colours from another.
  if (field === 'look') return { title: tx('feedback.bothChanged.light'), mine: '', theirs: '' }
  const title = tx(field === 'brightness' ? 'schedule.brightness' : 'schedule.speed')
  return { title, mine: `${mine}%`, theirs: `${theirs}%` }
}
