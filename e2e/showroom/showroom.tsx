/*
 * Runs a small app that shows one room of interface parts at a time, under chips for the language
 * and the room. openShowroom prepares the translations before it mounts the app into the element
 * with the id root. The room's name travels in the address hash, so a test can open a room
 * directly and a reload stays in it.
 */
import { type ComponentType, useState } from 'react'
import { AppRegistry, StyleSheet, View } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { SafeAreaProvider } from 'react-native-safe-area-context'
import { i18n, initI18nForTests, isAppLanguage, useTx } from '../../src/i18n'
import { ToastProvider } from '../../src/state/toast'
import { ChipRow, ChoiceChips, LateTapCatcher, Screen, ScreenHeader, ToastHost } from '../../src/ui'
import { Buttons } from './buttons'
import { Cards } from './cards'
import { Choices } from './choices'
import { DeviceParts } from './device-parts'
import { Dialogs } from './dialogs'
import { Forms } from './forms'
import { Headers } from './headers'
import {
  LightColors,
  LightDoodles,
  LightEffects,
  LightMusic,
  LightRecipes,
  LightScenes,
  LightSegments,
  LightSliders,
} from './light-controls'
import { Photographs } from './photographs'
import { Pictures } from './pictures'
import { Sheets } from './sheets'
import { States } from './states'
import { Toasts } from './toasts'
import { Updates } from './updates'

/**
 * The key serves as chip label, hash and lookup name at once, and the order here is the order of
 * the chips. Renaming one also breaks tests that visit it by name.
 */
const rooms: Record<string, ComponentType> = {
  Buttons,
  Cards,
  Forms,
  Choices,
  Pictures,
  Photographs,
  States,
  DeviceParts,
  Headers,
  Toasts,
  Sheets,
  Dialogs,
  Updates,
  LightSliders,
  LightColors,
  LightSegments,
  LightDoodles,
  LightMusic,
  LightScenes,
  LightEffects,
  LightRecipes,
}

export async function openShowroom(language: string) {
  // Awaited, so that the first render already finds its texts. A language the app does not know
  // becomes English.
  await initI18nForTests(isAppLanguage(language) ? language : 'en')
  AppRegistry.registerComponent('Showroom', () => Showroom)
  AppRegistry.runApplication('Showroom', { rootTag: document.getElementById('root') })
}

function Showroom() {
  const t = useTx()
  // Read once, on mounting: #Sheets gives Sheets, and no hash gives Buttons. An unknown name also
  // ends at Buttons, through the fallback below.
  const [shown, setShown] = useState(location.hash.slice(1) || 'Buttons')
  const Room = rooms[shown] ?? Buttons

  // Nothing listens for hash changes, so the state has to be set along with the hash.
  function show(room: string) {
    location.hash = room
    setShown(room)
  }

  // The toast provider encloses the rooms as well as the host, so that a room can send what the
  // host shows. The catcher and the host come after the page, which puts them above it.
  return (
    <GestureHandlerRootView style={styles.page}>
      <ToastProvider>
        <SafeAreaProvider>
          <View style={styles.page}>
            <ScreenHeader title="Showroom" subtitle={t('common.brandLogo')} />
            <Screen contentStyle={styles.content}>
              <ChoiceChips options={['en', 'es', 'zh']} value={i18n.language} onChange={initI18nForTests} />
              <ChipRow
                options={Object.keys(rooms).map((room) => ({ value: room, label: room }))}
                value={shown}
                onChange={show}
              />
              <Room />
            </Screen>
          </View>
          <LateTapCatcher />
          <ToastHost />
        </SafeAreaProvider>
      </ToastProvider>
    </GestureHandlerRootView>
  )
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { gap: 20, paddingTop: 16 },
})
