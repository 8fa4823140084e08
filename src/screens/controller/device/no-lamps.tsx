import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { useTx } from '../../../i18n'
import { Message, PrimaryButton } from '../../../ui'

type NoLampsProps = {
  /** Left out for those who can't take lamps into the garden. */
  onSync?: () => void
}

/** A controller begins without lamps: its settings find those that are wired to it. */
export function NoLamps({ onSync }: NoLampsProps) {
  const t = useTx()
  return (
    <Message
      icon={LightbulbIcon}
      title={t('controllerCloud.noConnectedLights')}
      body={onSync && t('controllerCloud.syncAttachedHint')}
    >
      {onSync && <PrimaryButton kind="secondary" label={t('tidro.deviceSettings')} onPress={onSync} />}
    </Message>
  )
}
