/*
 * Asks in a bottom sheet whether a channel's pulse should really be sent. It keeps no state: the
 * channel asked about, the visibility and both answers come from useChannelActions, so closing the
 * sheet changes only what that hook holds.
 */
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { BottomSheet, GlassCard, PrimaryButton, Text } from '../../../ui'
import type { ChannelActions } from './use-channel-actions'

/** Before a gate or a door moves, somebody looks whether the way is free. */
export function ChannelConfirmation({ actions }: { actions: ChannelActions }) {
  const t = useTx()
  // Dismissing or confirming lowers isAsking but leaves asked set, so the texts keep the name
  // while the sheet closes. It is empty only before the first question.
  const name = actions.asked?.name ?? ''
  return (
    <BottomSheet
      visible={actions.isAsking}
      title={t('home.confirmChannelTitle', { name })}
      subtitle={t('home.sensitiveHint')}
      onClose={actions.dismiss}
    >
      <GlassCard flat style={styles.card}>
        <Text color="text">{t('home.pulseConfirm', { name })}</Text>
      </GlassCard>
      <PrimaryButton label={t('home.confirmExecute')} onPress={actions.confirm} />
    </BottomSheet>
  )
}

const styles = StyleSheet.create({
  card: { padding: 14 },
})
