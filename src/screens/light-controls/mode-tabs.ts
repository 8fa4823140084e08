// The app doesn't use this yet.

import { tx } from '../../i18n'
import type { SegmentOption } from '../../ui'
import type { LightControlMode } from './control-modes'

type ModeFlags = { recipeMode?: boolean; doodleMode?: boolean; musicMode?: boolean }

/** A tab for each way to control a light; those that the light can't are disabled. */
export function lightControlModes({
  recipeMode = true,
  doodleMode = false,
  musicMode = false,
}: ModeFlags): SegmentOption<LightControlMode>[] {
  return [
    { value: 'color', label: tx('light.modeColor') },
    { value: 'scenes', label: tx('light.modeScenes'), disabled: !recipeMode },
    { value: 'doodle', label: tx('light.modeDoodle'), disabled: !doodleMode },
    { value: 'diy', label: tx('light.modeDiy'), disabled: !recipeMode },
    { value: 'music', label: tx('light.modeMusic'), disabled: !musicMode },
  ]
}
