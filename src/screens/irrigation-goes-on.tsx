import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { useTx } from '../i18n'
import { useDevices } from '../state/devices'
import { Notice } from '../ui'

/** Only this phone knows the garden's irrigation controllers. */
export const useHasIrrigation = () =>
  useDevices(({ devices }) => devices.some(({ kind }) => kind === 'irrigation-controller'))

/** Before something goes without which nobody finds the controllers any more. */
export function IrrigationGoesOn() {
  const t = useTx()
  return <Notice icon={DropIcon} title={t('yards.irrigationGoesOn')} body={t('yards.irrigationLost')} />
}
