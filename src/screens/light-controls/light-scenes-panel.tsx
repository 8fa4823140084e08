import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../i18n'
import type { LightSceneCatalogEntry } from '../../light-protocol'
import { ChipRow, darkColors, Picture, Pressable, radii } from '../../ui'
import { InlineNotice } from './inline-notice'
import { RUDIDEV_LIGHT_SCENE_IMAGES } from './light-scene-images'
import {
  type LightSceneFilter,
  lightSceneFilters,
  lightSceneNameKey,
  scenesForFilter,
  stripeColor,
} from './light-scenes'

export type LightScenesPanelProps = {
  scenes: readonly LightSceneCatalogEntry[]
  filter: LightSceneFilter
  selected?: LightSceneCatalogEntry | null
  disabled?: boolean
  isSceneAvailable?: (scene: LightSceneCatalogEntry) => boolean
  /** Says that the pictures are examples, and shows each scene's own colours. */
  rudidev?: boolean
  borderless?: boolean
  emptyState?: { title: string; body: string }
  onFilter: (filter: LightSceneFilter) => void
  onApply: (scene: LightSceneCatalogEntry) => void
}

/** The built-in scenes, each as a picture of the garden in its light. */
export function LightScenesPanel(props: LightScenesPanelProps) {
  const { scenes, filter, selected, disabled = false, rudidev = false, emptyState } = props
  const { isSceneAvailable = () => true, borderless = false } = props
  const t = useTx()
  const shown = scenesForFilter(scenes, filter)

  return (
    <View style={styles.panel}>
      <ChipRow
        options={lightSceneFilters.map((value) => ({ value, label: t(`lightSceneFilters.${value}`) }))}
        value={filter}
        onChange={props.onFilter}
      />
      {rudidev && <Text style={styles.caption}>{t('rudidevLight.illustration')}</Text>}
      {shown.length > 0 ? (
        <View style={styles.grid}>
          {shown.map((scene) => (
            <SceneCard
              key={scene.key}
              scene={scene}
              isChosen={scene.descriptor.sceneId === selected?.descriptor.sceneId}
              isLocked={disabled || !isSceneAvailable(scene)}
              showsColors={rudidev}
              hasBorder={!borderless}
              onPress={() => props.onApply(scene)}
            />
          ))}
        </View>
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
  isLocked: boolean
  showsColors: boolean
  hasBorder: boolean
  onPress: () => void
}

function SceneCard(props: SceneCardProps) {
  const { scene, isChosen, isLocked, showsColors, hasBorder, onPress } = props
  const t = useTx()
  const name = t(lightSceneNameKey(scene.descriptor.sceneId))

  return (
    <Pressable
      role="button"
      aria-label={name}
      {...chosenState(isChosen)}
      disabled={isLocked}
      onPress={onPress}
      style={({ pressed }) => [styles.card, pressed && styles.pressed, isLocked && styles.locked]}
    >
      <Picture source={RUDIDEV_LIGHT_SCENE_IMAGES[scene.key]} shade="line" style={StyleSheet.absoluteFill} />
      <View style={styles.texts}>
        <Text style={styles.name}>{name}</Text>
        <Text style={styles.category}>{t(`lightSceneCategories.${scene.descriptor.category}`)}</Text>
      </View>
      {showsColors && (
        <View style={styles.palette}>
          {scene.thumbnailPalette.map((color) => (
            <View key={stripeColor(color)} style={[styles.stripe, { backgroundColor: stripeColor(color) }]} />
          ))}
        </View>
      )}
      {(isChosen || hasBorder) && <View style={[styles.frame, isChosen && styles.chosenFrame]} />}
    </Pressable>
  )
}

/** Phones know a selected button, browsers a pressed one. */
const chosenState = (isChosen: boolean) => ({ 'aria-selected': isChosen, 'aria-pressed': isChosen })

const styles = StyleSheet.create({
  panel: { gap: 10 },
  caption: { fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // Just under half, so that two find room beside their gap.
  card: {
    flexGrow: 1,
    flexBasis: '47%',
    minHeight: 92,
    justifyContent: 'flex-end',
    overflow: 'hidden',
    borderRadius: radii.lg,
  },
  frame: {
    ...StyleSheet.absoluteFill,
    borderWidth: 1,
    borderRadius: radii.lg,
    borderColor: darkColors.cardLine,
  },
  chosenFrame: { borderWidth: 2, borderColor: darkColors.amberBright },
  pressed: { opacity: 0.72 },
  locked: { opacity: 0.42 },
  texts: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    columnGap: 8,
    paddingHorizontal: 10,
    paddingBottom: 8,
  },
  name: {
    flexGrow: 1,
    flexShrink: 1,
    minWidth: 0,
    fontSize: 13,
    lineHeight: 20,
    fontWeight: '600',
    color: darkColors.text,
  },
  category: { fontSize: 11, lineHeight: 17, color: darkColors.textWarm },
  palette: { flexDirection: 'row', height: 4 },
  stripe: { flex: 1 },
})
