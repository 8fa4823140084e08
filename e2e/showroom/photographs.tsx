// Every photograph of the app, at the size and with the words that the app gives it.

import { View } from 'react-native'
import { useTx } from '../../src/i18n'
import { LIGHT_SCENE_CATALOG } from '../../src/light-protocol'
import { ChannelCard, ControllerHomeCard, LocalDeviceCard } from '../../src/screens/home/cards/device-cards'
import { DailyPresetsGrid } from '../../src/screens/light/device/daily-presets-grid'
import {
  lightSceneNameKey,
  PictureChoice,
  PictureChoices,
  RUDIDEV_LIGHT_SCENE_IMAGES,
} from '../../src/screens/light-controls'
import { createEmptyYardWorkspace } from '../../src/state/garden/yard-workspace'
import { Section } from '../../src/ui'

/**
 * Renders the real cards and picture choices with fixed props, so the photographs show without a
 * device, an account or a saved garden. The scenes are mapped straight from the catalog, so a new
 * entry there turns up here by itself, as long as it has an image under its key and a translated
 * name and category.
 */
export function Photographs() {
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
            controller={{ name: 'Pool', online: 'online', outputs: [] }}
            power="on"
            pending={false}
            canControl
            area="Pool"
            onOpen={nothing}
            onToggle={nothing}
          />
          {channels.map((channel) => (
            <ChannelCard key={channel.type} channel={channel} onAction={nothing} onOpen={nothing} />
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
 * Stands in for the handlers the cards ask for, so presses change nothing here. It and the
 * channels below may follow the component because they are read only when it renders, after the
 * module has run.
 */
const nothing = () => {}

/** One for each picture. */
const types = ['喷泉', '灌溉', '庭院门', '车库门', '电磁阀', '其他'] as const
/**
 * Takes the first channels of an empty yard and gives each a type of its own, switched on: index 2
 * becomes 庭院门 with the name Zone 3. The types must stay distinct, since the list above uses them
 * as React keys. The fallback is for the type checker, as the slice leaves no index beyond the
 * types.
 */
const channels = createEmptyYardWorkspace()
  .channels.slice(0, types.length)
  .map((channel, index) => ({
    ...channel,
    type: types[index] ?? '其他',
    name: `Zone ${index + 1}`,
    on: true,
  }))
