import { useTx } from '../../i18n'
import { useDevices } from '../../state/devices'
import { Text } from '../../ui'

/** Whoever joins the garden would look in vain for the irrigation controllers, which only this phone knows. */
export function ControllersStay() {
  const t = useTx()
  const hasController = useDevices(({ devices }) =>
    devices.some(({ kind }) => kind === 'irrigation-controller'),
  )
  return hasController && <Text>{t('yards.controllersStay')}</Text>
}
