// The app doesn't use this yet.

import type { ControllerPreviewSettings, StripEffectRecord } from '../../domain'
import type { GroupDeviceOption } from '../../state/unified-groups'
import { LampLightingControls } from './lamp-lighting-controls'
import { NothingInCommon } from './nothing-in-common'
import type { StripLightingIntent } from './strip-group-lighting'
import { StripLightingControls } from './strip-lighting-controls'

/**
 * Lamp and strip lighting travel side by side, but just the half that fits the members' type is
 * handed on. The saved effect belongs to the strip half.
 */
export type UnifiedGroupLightingControlsProps = {
  members: readonly GroupDeviceOption[]
  lampLighting: ControllerPreviewSettings | null
  stripLighting: readonly StripLightingIntent[] | null
  savedEffect: StripEffectRecord | null
  onLampLightingChange: (lighting: ControllerPreviewSettings) => void
  onStripLightingChange: (lighting: readonly StripLightingIntent[]) => void
  onSavedEffectChange: (effect: StripEffectRecord | null) => void
  /** Whether what is chosen may be saved. */
  onValidityChange: (isValid: boolean) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/** How a group lights up when it is turned on: only what every member can show. Other members begin afresh. */
export function UnifiedGroupLightingControls(props: UnifiedGroupLightingControlsProps) {
  const { members, onValidityChange, onWheelGestureChange } = props
  // Undefined for an empty group, which then counts as having nothing in common.
  const type = members[0]?.type
  // Members without a strip drop out here, so the lengths differ if one lacks its strip: three
  // members with two strips are not uniform.
  const strips = members.flatMap(({ strip }) => strip ?? [])
  const isUniform =
    type !== undefined &&
    members.every((member) => member.type === type && !member.disabledReason) &&
    (type !== 'light-strip' || strips.length === members.length)
  if (!isUniform) return <NothingInCommon onValidityChange={onValidityChange} />

  const common = { onValidityChange, onWheelGestureChange }
  // Sorted, so the same members picked in another order keep the controls as they are, while
  // another set of members mounts them anew with fresh inner state. The sort works on the array
  // made by map and leaves the members' own order alone.
  const key = JSON.stringify(members.map((member) => member.key).sort())
  return type === 'light-strip' ? (
    <StripLightingControls
      key={key}
      strips={strips}
      value={props.stripLighting}
      savedEffect={props.savedEffect}
      onChange={props.onStripLightingChange}
      onSavedEffectChange={props.onSavedEffectChange}
      {...common}
    />
  ) : (
    <LampLightingControls
      key={key}
      members={members}
      value={props.lampLighting}
      onChange={props.onLampLightingChange}
      {...common}
    />
  )
}
