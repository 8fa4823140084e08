import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { useTx } from '../../../i18n'
import { Message, PrimaryButton } from '../../../ui'

/** A controller begins without lamps. `onFind` finds those that are wired to it, for whoever may add them. */
export function NoLamps({ onFind }: { onFind?: () => void }) {
  const t = useTx()
  return (
    <Message
      icon={LightbulbIcon}
      title={t('mcl.noLamps')}
      body={onFind && t('controllerCloud.syncAttachedHint')}
    >
      {onFind && <PrimaryButton label={t('controllerCloud.syncAttached')} onPress={onFind} />}
    </Message>
  )
}
