import { CirclesFourIcon } from 'phosphor-react-native/src/icons/CirclesFour'
import { CpuIcon } from 'phosphor-react-native/src/icons/Cpu'
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { darkColors, type Icon, LightingDeviceIcon } from '../../../ui'
import type { ScheduleTargetOption } from '../model'
import { categoryOf, type TargetCategory } from './target-filter'

type ScheduleTargetIconProps = { option: ScheduleTargetOption; lightingType?: string; size?: number }

export function ScheduleTargetIcon({ option, lightingType, size = 23 }: ScheduleTargetIconProps) {
  const type = lightingType ?? option.multiChannel?.endpointType
  const category = categoryOf(option)
  const isLamp = option.category === 'multi-channel' && type !== undefined && type !== 'other'
  const TargetIcon = isLamp ? undefined : icons[category]
  return TargetIcon ? (
    <TargetIcon size={size} color={darkColors.amberText} />
  ) : (
    <LightingDeviceIcon type={type ?? 'light'} size={size} color={darkColors.amberText} />
  )
}

const icons: Partial<Record<TargetCategory, Icon>> = {
  scene: LightningIcon,
  group: CirclesFourIcon,
  irrigation: DropIcon,
  controller: CpuIcon,
  other: CpuIcon,
}
