/*
 * Shows the channels of the active yard as a grid of tiles, under a summary of how many are
 * configured. Pressing a tile opens the editor with just the channel's id, and the editor looks
 * the channel up in the store itself. The gear in the header leads to the controller's settings.
 * This screen only reads the store; changes to a channel are made in the editor.
 */
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useGarden } from '../../../state/garden'
import { CardSection, IconButton, Intro, LargeSectionHeader, Screen, ScreenHeader, Text } from '../../../ui'
import { configuredCount } from '../../channel-words'
import type { ScreenProps } from '../../navigation'
import { ChannelTile } from './channel-tile'

/** The twelve contacts of a controller that can't be bound yet. */
export function ControllerScreen({ navigation }: ScreenProps<'Controller'>) {
  const t = useTx()
  // The summary and the grid are made from this one list, so their numbers agree. The list also
  // sets how many tiles there are: the twelve in the title is fixed text and doesn't limit it.
  const channels = useGarden(({ activeYard }) => activeYard.channels)

  return (
    <>
      <ScreenHeader
        title={t('management.twelveChannel')}
        subtitle={t('management.vq12')}
        onBack={navigation.goBack}
        right={
          <IconButton
            icon={GearSixIcon}
            variant="plain"
            aria-label={t('management.controllerSettings')}
            onPress={() => navigation.navigate('ControllerSettings')}
          />
        }
      />
      <Screen contentStyle={styles.content}>
        <Intro
          icon={SlidersHorizontalIcon}
          title={t('management.unboundReal')}
          body={t('management.draftKept', { configured: configuredCount(channels) })}
        />
        <View style={styles.section}>
          <View>
            <LargeSectionHeader label={t('management.channelSettings')} />
            <Text>{t('management.tapEachChannel')}</Text>
          </View>
          <View style={styles.tiles}>
            {channels.map((channel) => (
              <ChannelTile
                key={channel.id}
                channel={channel}
                onPress={() => navigation.navigate('ChannelEditor', { channelId: channel.id })}
              />
            ))}
          </View>
        </View>
        <CardSection isPadded>
          <Text>{t('management.controllerReserveBody')}</Text>
        </CardSection>
      </Screen>
    </>
  )
}

/**
 * The grid only wraps and spaces; how many tiles share a row follows from the basis and least
 * width in `ChannelTile`.
 */
const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 14 },
  section: { gap: 10 },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
})
