// Every photograph of the app, at the size and with the words that the app gives it.

import { View } from 'react-native'
import { useTx } from '../../src/i18n'
import { LIGHT_SCENE_CATALOG } from '../../src/light-protocol'
import { ChannelCard, ControllerHomeCard, LocalDeviceCard } from '../../src/screens/home/device-cards'
import { DailyPresetsGrid } from '../../src/screens/light/device/daily-presets-grid'
import {
  lightSceneNameKey,
  PictureChoice,
  PictureChoices,
  RUDIDEV_LIGHT_SCENE_IMAGES,
} from '../../src/screens/light-controls'
import { createInitialYards } from '../../src/state/garden/demo-yards'
import { Section } from '../../src/ui'

/**
 * The cards get fixed data and a handler that does nothing, so a press never changes their state.
 * The channels come from the first yard of the demo data, and without a yard no channel card is
 * drawn. Each scene uses two identifiers: the catalog's `key` finds the picture, while the
 * descriptor's `sceneId` leads to the name. A scene's category must also have a text under
 * `lightSceneFilters`, since the note is looked up there.
 */
export function GardenPictures() {
  const t = useTx()
  return (
    <>
      <Section title="Devices">
        <View style={{ gap: 6 }}>
          <LocalDeviceCard
            device={{ kind: 'light-strip', displayName: 'Path strip' }}
            isOn
            sessionState="ready"
            isOnlineInCloud={false}
            area="Patio"
            pending={false}
            onOpen={nothing}
            onToggle={nothing}
          />
          <ControllerHomeCard
            controller={{ name: 'Pool lights', online: 'online', outputs: [] }}
            power="on"
            pending={false}
            canControl
            area="Pool"
            onOpen={nothing}
            onToggle={nothing}
          />
          {createInitialYards()[0]?.channels.map((channel) => (
            <ChannelCard key={channel.id} channel={channel} onAction={nothing} onOpen={nothing} />
          ))}
        </View>
      </Section>
      <Section title="Moods">
        <DailyPresetsGrid selectedId="welcome" isPending={false} isOn disabled={false} onPreset={nothing} />
      </Section>
      <Section title="Scenes">
        <PictureChoices>
          {LIGHT_SCENE_CATALOG.map(({ key, descriptor }) => (
            <PictureChoice
              key={key}
              picture={RUDIDEV_LIGHT_SCENE_IMAGES[key]}
              name={t(lightSceneNameKey(descriptor.sceneId))}
              note={t(`lightSceneFilters.${descriptor.category}`)}
              isChosen={false}
              onPress={nothing}
            />
          ))}
        </PictureChoices>
      </Section>
    </>
  )
}

/**
 * One shared handler for the callbacks above. It may stand below the component because it is read
 * only when the component renders, after the module has been evaluated; rendering while the module
 * still loads would throw.
 */
const nothing = () => {}
