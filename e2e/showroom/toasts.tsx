/*
 * Puts the toast on show in two ways. The buttons send toasts through the toast state's notify,
 * and the banner below them is drawn directly, so it stays in view without any press. The success
 * button passes no options and so shows what notify does by default.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import { useToast } from '../../src/state/toast'
import { PrimaryButton, Section, ToastBanner } from '../../src/ui'

export function Toasts() {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  // Both error examples share this action; pressing it sends a second, plain toast.
  const retry = { label: t('common.retry'), onPress: () => notify(t('common.done')) }

  return (
    <Section title="Toast">
      <PrimaryButton
        label="success"
        onPress={() => notify(t('home.groupSuccess', { name: t('home.strip') }))}
      />
      <PrimaryButton label="info" onPress={() => notify(t('home.loadingDevices'), { variant: 'info' })} />
      <PrimaryButton
        label="warning"
        onPress={() => notify(t('home.groupPartial', { succeeded: 2, total: 3 }), { variant: 'warning' })}
      />
      <PrimaryButton
        label="error"
        onPress={() => notify(t('home.loadFailedBody'), { variant: 'error', action: retry })}
      />
      <View style={styles.place}>
        <ToastBanner text={t('home.groupFailed')} variant="error" action={retry} />
      </View>
    </Section>
  )
}

const styles = StyleSheet.create({ place: { height: 160 } })
