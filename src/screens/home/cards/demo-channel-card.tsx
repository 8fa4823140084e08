// The app doesn't use this yet.

import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useGarden, type YardChannel } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import { BottomSheet, GlassCard, PrimaryButton, Text } from '../../../ui'
import { DraftChannelCard } from './draft-channel-card'

/** Demo gardens pretend to switch their channels. */
export function DemoChannelCard({ channelId }: { channelId: number }) {
  const t = useTx()
  // The same test as in useChannelActions: a garden counts as a demo while the account's
  // authStatus is 'unconfigured'.
  const isDemo = useCorvane(({ authStatus }) => authStatus === 'unconfigured')
  const toggleChannel = useGarden((garden) => garden.toggleChannel)
  const notify = useToast((toasts) => toasts.notify)
  // Two states instead of one: asked keeps the channel after isAsking has gone back to false.
  const [asked, setAsked] = useState<YardChannel | null>(null)
  const [isAsking, setIsAsking] = useState(false)
  // This return has to stay below all hooks. The authStatus can change while the card is mounted,
  // and React needs the same hooks in the same order on each render.
  if (!isDemo) return <DraftChannelCard channelId={channelId} />

  // DraftChannelCard calls this only after it has checked that the user may control, so the right
  // isn't checked again here.
  function press(channel: YardChannel) {
    if (channel.sensitive) {
      setAsked(channel)
      setIsAsking(true)
    } else {
      toggleChannel(channel.id)
      // The channel is the one from before the switch: if its on was true, it has just been
      // switched off, hence 'home.channelClosed'.
      notify(t(channel.on ? 'home.channelClosed' : 'home.channelStarted', { name: channel.name }))
    }
  }

  // It reads name, which is declared further down. That works because it runs on a press, when the
  // render has long set it.
  function confirm() {
    toggleChannel(channelId, true)
    notify(t('home.commandSent', { name }))
    setIsAsking(false)
  }

  // It still stands there while the sheet slides away.
  const name = asked?.name ?? ''
  return (
    <>
      <DraftChannelCard channelId={channelId} onSwitch={press} />
      <BottomSheet
        visible={isAsking}
        title={t('home.confirmChannelTitle', { name })}
        subtitle={t('home.sensitiveHint')}
        onClose={() => setIsAsking(false)}
      >
        <GlassCard flat style={styles.card}>
          <Text color="text">{t('home.pulseConfirm', { name })}</Text>
        </GlassCard>
        <PrimaryButton label={t('home.confirmExecute')} onPress={confirm} />
      </BottomSheet>
    </>
  )
}

const styles = StyleSheet.create({ card: { padding: 14 } })
