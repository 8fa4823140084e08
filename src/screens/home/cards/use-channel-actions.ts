// The channels of the garden's controller draft. Nothing is bound to them, so only demo gardens pretend to switch them.

import { useState } from 'react'
import { tx } from '../../../i18n'
import { useCorvaneStore } from '../../../state/account'
import { useGardenStore, type YardChannel } from '../../../state/garden'
import { useToastStore } from '../../../state/toast'
import { refuseGuest } from '../../refuse-guest'

export type ChannelActions = ReturnType<typeof useChannelActions>

export function useChannelActions() {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const { notify } = useToastStore().getState()
  const [asked, setAsked] = useState<YardChannel | null>(null)
  const [isAsking, setIsAsking] = useState(false)

  return {
    /** The sensitive channel that waits for a yes, or waited last. */
    asked,
    isAsking,
    dismiss: () => setIsAsking(false),

    act(channel: YardChannel) {
      const { canControl, toggleChannel } = garden.getState()
      if (!canControl) {
        refuseGuest(notify)
      } else if (account.getState().authStatus !== 'unconfigured') {
        notify(tx('home.channelUnbound', { name: channel.name }), { variant: 'info' })
      } else if (channel.sensitive) {
        setAsked(channel)
        setIsAsking(true)
      } else {
        toggleChannel(channel.id)
        notify(tx(channel.on ? 'home.channelClosed' : 'home.channelStarted', { name: channel.name }))
      }
    },

    confirm() {
      if (!asked) return
      garden.getState().toggleChannel(asked.id, true)
      notify(tx('home.commandSent', { name: asked.name }))
      setIsAsking(false)
    },
  }
}
