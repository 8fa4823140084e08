/*
 * Holds the app back until `untilOnlyPage` resolves, and after a grace period shows a notice
 * instead of an empty page. The state goes from asking to waiting to alone, or straight to alone
 * if the answer comes in time.
 */
import { BrowsersIcon } from 'phosphor-react-native/src/icons/Browsers'
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { i18n, tx } from '../i18n'
import { untilOnlyPage } from '../platform/only-page'
import { darkColors, Text } from '../ui'
import { App } from './app'
import { startTranslator } from './app-providers'

// After a reload, the page before needs a moment to go.
const patienceMs = 1500

/** In a browser: the app, once no other page has it open. */
export function OnlyPage() {
  const [state, setState] = useState<'asking' | 'waiting' | 'alone'>('asking')

  useEffect(() => {
    const timer = setTimeout(async () => {
      // The notice is drawn outside `AppProviders`, so the translator must be started here before
      // `tx` is called.
      if (!i18n.isInitialized) await startTranslator()
      // The answer may arrive while the translator loads, when clearing the timer no longer helps.
      // Without this check, "waiting" would then replace "alone" and hide the app.
      setState((current) => (current === 'asking' ? 'waiting' : current))
    }, patienceMs)
    void untilOnlyPage().then(() => {
      clearTimeout(timer)
      setState('alone')
    })
  }, [])

  if (state === 'alone') return <App />
  return state === 'waiting' ? <OpenElsewhere /> : null
}

const OpenElsewhere = () => (
  <View style={styles.page}>
    <BrowsersIcon size={40} color={darkColors.amberBright} />
    <Text kind="section" role="heading" style={styles.title}>
      {tx('errors.openElsewhere')}
    </Text>
    <Text color="muted" style={styles.centered}>
      {tx('errors.openElsewhereBody')}
    </Text>
  </View>
)

const styles = StyleSheet.create({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    padding: 24,
    backgroundColor: darkColors.ink950,
  },
  title: { marginTop: 8 },
  centered: { textAlign: 'center' },
})
