/*
 * Shows the scenes that pass the chosen filter as picture cards, below a row of chips for the
 * filters. Filter and selection belong to the parent: a chip calls `onFilter`, a card calls
 * `onApply` with its scene, and the panel changes only when new props arrive. `SceneCard` turns
 * one catalog entry into a picture, a name, a category and, if asked, stripes of its colours.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import type { LightSceneCatalogEntry } from '../../light-protocol'
import { ChipRow, darkColors, Text } from '../../ui'
import { InlineNotice } from './inline-notice'
import { RUDIDEV_LIGHT_SCENE_IMAGES } from './light-scene-images'
import {
  type LightSceneFilter,
  lightSceneFilters,
  lightSceneNameKey,
  scenesForFilter,
  stripeColor,
} from './light-scenes'
import { PictureChoice, PictureChoices } from './picture-choice'

export type LightScenesPanelProps = {
  /**
   * The whole list, before filtering; `scenesForFilter` narrows it down here on each render.
   */
  scenes: readonly LightSceneCatalogEntry[]
  filter: LightSceneFilter
  /**
   * Matched by `sceneId` and not by object, so an equal entry from another list still marks its
   * card. With null no card is marked.
   */
  selected?: LightSceneCatalogEntry | null
  /** The selected one is on its way to the light. */
  isPending?: boolean
  /**
   * Locks the cards only. The filter chips stay usable, so one can still look around.
   */
  disabled?: boolean
  /**
   * Left out, every scene can be applied. A scene that isn't available keeps its card, but locked.
   */
  isSceneAvailable?: (scene: LightSceneCatalogEntry) => boolean
  /** Says that the pictures are examples, and shows each scene's own colours. */
  rudidev?: boolean
  borderless?: boolean
  /**
   * Replaces the title and body of the notice that appears when the filter leaves no scene.
   */
  emptyState?: { title: string; body: string }
  onFilter: (filter: LightSceneFilter) => void
  onApply: (scene: LightSceneCatalogEntry) => void
}

/** The built-in scenes, each as a picture of the garden in its light. */
export function LightScenesPanel(props: LightScenesPanelProps) {
  const { scenes, filter, selected, disabled = false, rudidev = false, emptyState } = props
  const { isPending = false, isSceneAvailable = () => true, borderless = false } = props
  const t = useTx()
  const shown = scenesForFilter(scenes, filter)

  return (
    <View style={styles.panel}>
      <ChipRow
        options={lightSceneFilters.map((value) => ({ value, label: t(`lightSceneFilters.${value}`) }))}
        value={filter}
        onChange={props.onFilter}
      />
      {rudidev && <Text kind="detail">{t('rudidevLight.illustration')}</Text>}
      {shown.length > 0 ? (
        <PictureChoices>
          {shown.map((scene) => (
            <SceneCard
              key={scene.key}
              scene={scene}
              isChosen={scene.descriptor.sceneId === selected?.descriptor.sceneId}
              isPending={isPending}
              isLocked={disabled || !isSceneAvailable(scene)}
              showsColors={rudidev}
              hasBorder={!borderless}
              onPress={() => props.onApply(scene)}
            />
          ))}
        </PictureChoices>
      ) : (
        <InlineNotice
          title={emptyState?.title ?? t('lightScenesEmpty.title')}
          body={emptyState?.body ?? t('lightScenesEmpty.body')}
        />
      )}
    </View>
  )
}

type SceneCardProps = {
  scene: LightSceneCatalogEntry
  isChosen: boolean
  /**
   * The same value goes to all cards; only the one that is also chosen shows itself busy.
   */
  isPending: boolean
  /**
   * Joins the panel's `disabled` with the availability of this one scene.
   */
  isLocked: boolean
  showsColors: boolean
  hasBorder: boolean
  onPress: () => void
}

/**
 * The picture is looked up by the scene's `key`, the name by its `sceneId`, so a new scene needs
 * an entry under both. The stripes are children of the picture choice and appear only with
 * `showsColors`.
 */
function SceneCard(props: SceneCardProps) {
  const { scene, isChosen, isPending, isLocked, showsColors, hasBorder, onPress } = props
  const t = useTx()

  return (
    <PictureChoice
      picture={RUDIDEV_LIGHT_SCENE_IMAGES[scene.key]}
      name={t(lightSceneNameKey(scene.descriptor.sceneId))}
      note={t(`lightSceneCategories.${scene.descriptor.category}`)}
      isNoteBelow
      isChosen={isChosen}
      isBusy={isChosen && isPending}
      disabled={isLocked}
      hasBorder={hasBorder}
      onPress={onPress}
    >
      {showsColors && (
        <View style={styles.palette}>
          {scene.thumbnailPalette.map((color) => (
            <View key={stripeColor(color)} style={[styles.stripe, { backgroundColor: stripeColor(color) }]} />
          ))}
        </View>
      )}
    </PictureChoice>
  )
}

const styles = StyleSheet.create({
  panel: { gap: 10 },
  palette: { flexDirection: 'row', gap: 4, width: '100%', marginVertical: 3 },
  // The line around it shows a stripe that is black.
  stripe: { width: 26, height: 6, borderWidth: 1, borderRadius: 3, borderColor: darkColors.line },
})
