import { useTx } from '../../i18n'
import { Text } from '../../ui'
import { useHasIrrigation } from '../irrigation-goes-on'

/** Whoever joins the garden would look in vain for the irrigation controllers, which only this phone knows. */
export function ControllersStay() {
  const t = useTx()
  return useHasIrrigation() && <Text>{t('yards.controllersStay')}</Text>
}
