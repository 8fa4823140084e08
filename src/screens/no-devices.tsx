/*
 * Tells that a garden has no devices yet and offers the way to the `AddDevice` route. Whoever may
 * not control the garden sees the title alone.
 */
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useTx } from '../i18n'
import { useMayControl } from '../state/garden'
import { Message, PrimaryButton } from '../ui'
import { useAppNavigation } from './navigation'

/** How a garden begins. `isAside` where another button is the screen's main one. */
export function NoDevices({ isAside = false }: { isAside?: boolean }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  // Body and button hang on the same `mayControl`, so the invitation to add a device never appears
  // without the button for it. `isAside` changes only the button's kind, not whether it is there.
  return (
    <Message
      icon={LightbulbIcon}
      title={t('home.emptyTitle')}
      body={mayControl ? t('home.emptyBody') : undefined}
    >
      {mayControl && (
        <PrimaryButton
          label={t('home.addDevice')}
          icon={PlusIcon}
          kind={isAside ? 'secondary' : 'primary'}
          onPress={() => navigation.navigate('AddDevice')}
        />
      )}
    </Message>
  )
}
