/*
 * Lets the user set how one light plays music: effect, colours and direction. The outer screen
 * looks up the light from the route and owns the scroll lock; the inner component, shown only
 * while the light is found, owns the settings store. A press hands a partial config to `change`,
 * which merges, saves and sends it, and the store's new `config` then marks the chosen options.
 * `isBusy` from the same store, together with the right to control, decides whether the choices
 * can be pressed.
 */
import { ArrowLeftIcon } from 'phosphor-react-native/src/icons/ArrowLeft'
import { ArrowRightIcon } from 'phosphor-react-native/src/icons/ArrowRight'
import { ArrowsInLineHorizontalIcon } from 'phosphor-react-native/src/icons/ArrowsInLineHorizontal'
import { ArrowsOutLineHorizontalIcon } from 'phosphor-react-native/src/icons/ArrowsOutLineHorizontal'
import { ChartBarIcon } from 'phosphor-react-native/src/icons/ChartBar'
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { MusicNotesIcon } from 'phosphor-react-native/src/icons/MusicNotes'
import { PaletteIcon } from 'phosphor-react-native/src/icons/Palette'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { WaveformIcon } from 'phosphor-react-native/src/icons/Waveform'
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'
import { tx, useTx } from '../../../i18n'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import {
  darkColors,
  Footer,
  GlassCard,
  LargeSectionHeader,
  PrimaryButton,
  Screen,
  ScreenHeader,
  Text,
  useErrorFeedback,
  ViewOnlyNotice,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { useStillHere } from '../../still-here'
import { MissingStrip } from '../missing-strip'
import { MusicChoice } from './music-choice'
import { MusicColorEditor } from './music-color-editor'
import { createMusicSettings } from './music-settings'

/**
 * Each value goes into `config.effect` as it stands and also builds the translation keys: 'rhythm'
 * needs both `light.music.rhythm` and `light.music.rhythmHint`. A new entry without these two has
 * no text to show.
 */
const effects = [
  { value: 'rhythm', icon: MusicNotesIcon },
  { value: 'energetic', icon: LightningIcon },
  { value: 'spectrum', icon: ChartBarIcon },
  { value: 'rolling', icon: WaveformIcon },
] as const

/**
 * Here the text key differs from the stored value: 'automatic' goes into the config, while its
 * title and hint come from `light.music.autoColor` and `light.music.autoColorHint`.
 */
const colorModes = [
  { value: 'automatic', text: 'autoColor', icon: SparkleIcon },
  { value: 'manual', text: 'manualColor', icon: PaletteIcon },
] as const

/**
 * Directions are drawn without a hint, so 'inward' needs `light.music.inward` alone.
 */
const directions = [
  { value: 'inward', icon: ArrowsInLineHorizontalIcon },
  { value: 'outward', icon: ArrowsOutLineHorizontalIcon },
  { value: 'left', icon: ArrowLeftIcon },
  { value: 'right', icon: ArrowRightIcon },
] as const

/** How a light plays music. Every change counts at once. */
export function LocalLightMusicSettingsScreen({ navigation, route }: ScreenProps<'LightMusicSettings'>) {
  const { lightId } = route.params
  const t = useTx()
  // Undefined means that no light with this id is listed, and `MissingStrip` then takes the place
  // of the settings. The check is for undefined and not for falsy, so a light with an empty name
  // keeps its settings.
  const name = useDevices((hub) => hub.devices.find(({ id }) => id === lightId)?.displayName)
  // True while a gesture in the colour editor is active. It is kept up here because the `Screen`
  // that must stop scrolling is the parent of the settings; otherwise a drag could move the page
  // as well.
  const [isHeld, setIsHeld] = useState(false)

  // The `key` matters: the settings store is created once per mount and bound to its light.
  // Without it, a route that changes to another light would keep sending to the former one.
  return (
    <>
      <ScreenHeader title={t('light.music.title')} subtitle={name} onBack={navigation.goBack} />
      <Screen scrollEnabled={!isHeld} contentStyle={styles.page}>
        {name === undefined ? (
          <MissingStrip />
        ) : (
          <MusicSettings key={lightId} lightId={lightId} onGestureActiveChange={setIsHeld} />
        )}
      </Screen>
      <Footer>
        <PrimaryButton
          kind="secondary"
          icon={CheckIcon}
          label={t('common.done')}
          onPress={navigation.goBack}
          style={styles.done}
        />
      </Footer>
    </>
  )
}

type MusicSettingsProps = { lightId: string; onGestureActiveChange: (isActive: boolean) => void }

function MusicSettings({ lightId, onGestureActiveChange }: MusicSettingsProps) {
  const t = useTx()
  const mayControl = useMayControl()
  const { store, change } = useMusicSettings(lightId)
  // Read without a selector, so any change in the store draws all sections again, including one
  // that a refused command brings about by putting the played config back.
  const { config, isBusy } = useStore(store)
  // `isBusy` turns true only after a send has lasted 300 ms, so quick commands don't make the
  // choices flicker. Presses before that are still taken, and the newest config goes out after the
  // running command.
  const disabled = !mayControl || isBusy

  // The editor gets the right to control and `isBusy` separately, where the choices get both
  // merged into `disabled`. It is mounted only in manual mode, so switching to automatic drops
  // whatever state it holds itself.
  return (
    <>
      {!mayControl && <ViewOnlyNotice body={t('light.guestLockedBody')} />}
      <ChoiceSection title={t('light.music.section')} hint={t('light.music.sectionHint')}>
        {effects.map(({ value, icon }) => (
          <MusicChoice
            key={value}
            icon={icon}
            title={t(`light.music.${value}`)}
            hint={t(`light.music.${value}Hint`)}
            isChosen={config.effect === value}
            disabled={disabled}
            onPress={() => change({ effect: value })}
          />
        ))}
      </ChoiceSection>
      <View style={styles.colors}>
        <ChoiceSection title={t('light.music.color')} hint={t('light.music.colorHint')}>
          {colorModes.map(({ value, text, icon }) => (
            <MusicChoice
              key={value}
              icon={icon}
              title={t(`light.music.${text}`)}
              hint={t(`light.music.${text}Hint`)}
              isChosen={config.colorMode === value}
              disabled={disabled}
              onPress={() => change({ colorMode: value })}
            />
          ))}
        </ChoiceSection>
        {config.colorMode === 'manual' ? (
          <MusicColorEditor
            config={config}
            canEdit={mayControl}
            isBusy={isBusy}
            onChange={change}
            onGestureActiveChange={onGestureActiveChange}
          />
        ) : (
          <AutomaticColors />
        )}
      </View>
      <ChoiceSection title={t('light.music.direction')} hint={t('light.music.directionHint')}>
        {directions.map(({ value, icon }) => (
          <MusicChoice
            key={value}
            icon={icon}
            title={t(`light.music.${value}`)}
            isChosen={config.direction === value}
            disabled={disabled}
            onPress={() => change({ direction: value })}
          />
        ))}
      </ChoiceSection>
    </>
  )
}

/**
 * Creates the settings on the first render and returns that same object ever after.
 */
function useMusicSettings(lightId: string) {
  // Read once and not subscribed to: the hub serves here to send commands, not to draw anything.
  const hub = useDevicesStore().getState()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()
  // The initialiser of `useState` runs once per mount. Called directly in the body,
  // `createMusicSettings` would make a new store on each render and forget which command is under
  // way. It also means that the `hub`, `keepWatch` and `reportError` of the first render stay in
  // use.
  const [settings] = useState(() =>
    createMusicSettings({
      lightId,
      hub,
      keepWatch,
      // Runs outside rendering, hence `tx` and not the hook's `t`; the texts are looked up when
      // the failure happens. The settings call it only if their watch says that the user is still
      // here.
      reportFailure(error) {
        const title = tx('light.music.failed')
        reportError(error, { title, fallbackMessage: tx('light.music.unconfirmed') })
      },
    }),
  )
  return settings
}

type ChoiceSectionProps = { title: string; hint: string; children: ReactNode }

/**
 * The title appears twice on purpose: as the visible header, and as the label of the radio group,
 * which the header isn't linked to.
 */
const ChoiceSection = ({ title, hint, children }: ChoiceSectionProps) => (
  <View style={styles.section}>
    <View>
      <LargeSectionHeader label={title} />
      <Text kind="detail">{hint}</Text>
    </View>
    <View role="radiogroup" aria-label={title} style={styles.choices}>
      {children}
    </View>
  </View>
)

/**
 * Takes the editor's place in automatic mode. Nothing in it can be pressed, and its three dots are
 * fixed samples, not colours taken from the config or the music.
 */
function AutomaticColors() {
  const t = useTx()
  return (
    <GlassCard flat style={styles.automatic}>
      <SparkleIcon size={20} color={darkColors.amberText} />
      <View style={styles.texts}>
        <Text isStrong color="text">
          {t('light.music.autoFollow')}
        </Text>
        <Text kind="detail">{t('light.music.autoFollowHint')}</Text>
      </View>
      <View style={styles.dots}>
        {['#E66C63', '#E5AE5C', '#58A8DA'].map((backgroundColor) => (
          <View key={backgroundColor} style={[styles.dot, { backgroundColor }]} />
        ))}
      </View>
    </GlassCard>
  )
}

/**
 * `texts` takes the width left between icon and dots, so a long translation wraps instead of
 * pushing the dots out.
 */
const styles = StyleSheet.create({
  page: { gap: 24, paddingTop: 12 },
  colors: { gap: 12 },
  done: { flex: 1 },
  section: { gap: 10 },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  automatic: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14 },
  texts: { flex: 1, gap: 2 },
  dots: { flexDirection: 'row', gap: 6 },
  dot: { width: 10, height: 10, borderRadius: 5 },
})
