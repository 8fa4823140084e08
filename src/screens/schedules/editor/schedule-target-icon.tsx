/*
 * Draws a schedule target's icon in amber. The target's category picks it from a table, while
 * lamps and categories without an entry fall through to the lighting device icon, typed by the
 * device store or the option's endpoint.
 */
import { CirclesFourIcon } from 'phosphor-react-native/src/icons/CirclesFour'
import { CpuIcon } from 'phosphor-react-native/src/icons/Cpu'
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { useDevices } from '../../../state/devices'
import { darkColors, type Icon, LightingDeviceIcon } from '../../../ui'
import type { ScheduleTargetOption } from '../model'
import { categoryOf, type TargetCategory } from './target-filter'

type ScheduleTargetIconProps = { option: ScheduleTargetOption; size?: number }

export function ScheduleTargetIcon({ option, size = 23 }: ScheduleTargetIconProps) {
  const { ref } = option.seed
  const isStrip = useDevices(({ devices }) =>
    devices.some(({ id, kind }) => ref.kind === 'device' && id === ref.id && kind === 'light-strip'),
  )
  const type = isStrip ? 'light-strip' : option.multiChannel?.endpointType
  const category = categoryOf(option)
  // A multi-channel lamp passes over the table, so its endpoint type shows whatever its category.
  // Type 'other' or none leaves the category to decide.
  const isLamp = option.category === 'multi-channel' && type !== undefined && type !== 'other'
  const TargetIcon = isLamp ? undefined : icons[category]
  return TargetIcon ? (
    <TargetIcon size={size} color={darkColors.amberText} />
  ) : (
    <LightingDeviceIcon type={type ?? 'light'} size={size} color={darkColors.amberText} />
  )
}

/**
 * Partial on purpose: 'light' has no entry and so reaches LightingDeviceIcon.
 */
const icons: Partial<Record<TargetCategory, Icon>> = {
  scene: LightningIcon,
  group: CirclesFourIcon,
  irrigation: DropIcon,
  controller: CpuIcon,
  other: CpuIcon,
}
