/*
 * Finds one channel of the active yard by its number, draws it as a ChannelCard and decides what a
 * press on its button does. A caller can take over the switching with onSwitch, but the right to
 * control is checked before that, so a refused press doesn't reach the caller. Opening the editor
 * isn't bound to that right here.
 */
import { useTx } from '../../../i18n'
import { useGarden, useMayControl, type YardChannel } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import { useAppNavigation } from '../../navigation'
import { refuseGuest } from '../../refuse-guest'
import { ChannelCard } from './device-cards'

type DraftChannelCardProps = {
  channelId: number
  /** In place of an answer that nothing can be switched here. */
  onSwitch?: (channel: YardChannel) => void
}

/** A channel of the garden's controller draft, to which nothing is bound. */
export function DraftChannelCard({ channelId, onSwitch }: DraftChannelCardProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  const notify = useToast((toasts) => toasts.notify)
  const channel = useGarden(({ activeYard }) => activeYard.channels.find(({ id }) => id === channelId))
  const mayControl = useMayControl()
  // The number may not exist in the yard that is active now; then there is no card.
  if (!channel) return null

  function press(pressed: YardChannel) {
    if (!mayControl) refuseGuest(notify)
    else if (onSwitch) onSwitch(pressed)
    else notify(t('home.channelUnbound', { name: pressed.name }), { variant: 'info' })
  }

  return (
    <ChannelCard
      channel={channel}
      canControl={mayControl}
      onAction={() => press(channel)}
      onOpen={() => navigation.navigate('ChannelEditor', { channelId })}
    />
  )
}
