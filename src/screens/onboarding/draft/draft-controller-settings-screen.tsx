/*
 * Shows what can be told about a controller that isn't connected. Model, network and firmware are
 * fixed texts, not readings, and the number of configured channels is the only value taken from
 * the store. Nothing here writes to the garden.
 */
import { PulseIcon } from 'phosphor-react-native/src/icons/Pulse'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { useGarden } from '../../../state/garden'
import { CardSection, Intro, Row, Screen, ScreenHeader, Text } from '../../../ui'
import { configuredCount } from '../../channel-words'
import type { ScreenProps } from '../../navigation'

/**
 * The channel row uses `popTo`, which returns to the `Controller` screen already in the stack;
 * `navigate` or `push` could put a second one on top, and going back would then pass through this
 * screen again. The diagnostics row has no `onPress` and only informs.
 */
export function ControllerSettingsScreen({ navigation }: ScreenProps<'ControllerSettings'>) {
  const t = useTx()
  // Counted inside the selector, so the screen receives a plain number and not the list of
  // channels.
  const configured = useGarden(({ activeYard }) => configuredCount(activeYard.channels))

  return (
    <>
      <ScreenHeader
        title={t('management.controllerSettings')}
        subtitle={t('management.twelveChannel')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        <Intro
          icon={SlidersHorizontalIcon}
          title={t('management.vq12Reserved')}
          body={t('management.noRealStatus')}
        />
        <CardSection title={t('management.info')}>
          <Row title={t('management.model')} value={t('management.pendingBind')} />
          <Row title={t('management.network')} value={t('management.notConnected')} />
          <Row title={t('management.firmware')} value={t('common.unknown')} />
        </CardSection>
        <CardSection title={t('management.controllerConfig')}>
          <Row
            icon={SlidersHorizontalIcon}
            title={t('management.channelDraft')}
            subtitle={t('management.configuredWorkspaceOnly', { configured })}
            onPress={() => navigation.popTo('Controller')}
          />
          <Row icon={PulseIcon} title={t('management.diagnostics')} subtitle={t('management.afterConnect')} />
        </CardSection>
        <CardSection isPadded>
          <Text>{t('management.noFakeStatus')}</Text>
        </CardSection>
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 14 } })
