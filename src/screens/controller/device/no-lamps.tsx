import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { useTx } from '../../../i18n'
import { Message, PrimaryButton } from '../../../ui'

/** A controller begins without lamps: its settings find those that are wired to it. */
export function NoLamps({ onFind }: { onFind: () => void }) {
  const t = useTx()
  return (
    <Message
      icon={LightbulbIcon}
      title={t('mcl.noMatchingDevices')}
      body={t('controllerCloud.syncAttachedHint')}
    >
      <PrimaryButton kind="secondary" label={t('tidro.deviceSettings')} onPress={onFind} />
    </Message>
  )
}
