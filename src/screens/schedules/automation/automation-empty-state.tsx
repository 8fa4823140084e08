/*
 * Stands in for an empty list of automations and offers the next step: creating one of the shown
 * kind, or adding a device while there is none. Whoever may not control gets no button.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useTx } from '../../../i18n'
import { useMayControl } from '../../../state/garden'
import { Message, PrimaryButton } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { wordsOf } from './automation-kinds'
import type { AutomationKind } from './shown-automations'

type AutomationEmptyStateProps = { kind: AutomationKind; hasDevices: boolean; onCreate: () => void }

export function AutomationEmptyState({ kind, hasDevices, onCreate }: AutomationEmptyStateProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  const { icon, empty, emptyBody, create } = wordsOf(kind)
  // Undefined for whoever may not control, which leaves the message without a body: adding a
  // device isn't up to them.
  const firstStep = mayControl ? t('automation.emptyNoDevices') : undefined

  return (
    <Message icon={icon} title={t(empty)} body={hasDevices ? t(emptyBody) : firstStep}>
      {mayControl && (
        <PrimaryButton
          icon={hasDevices ? icon : PlusIcon}
          label={t(hasDevices ? create : 'automation.addDeviceFirst')}
          onPress={() => (hasDevices ? onCreate() : navigation.navigate('AddDevice'))}
        />
      )}
    </Message>
  )
}
