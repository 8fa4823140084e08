import { type ComponentType, useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { loadPatiently } from '../platform/wait'
import { darkColors } from '../ui'

/** Thrown where a screen would be drawn whose code couldn't be loaded. Drawn anew, the screen tries again. */
export class ScreenNotLoaded extends Error {}

/**
 * A screen whose code is loaded when it is first opened, so that the app starts sooner. Suspense would hold the screen
 * back for 300 ms, however soon the code is there. What most people open next can be loaded before, with `load`.
 */
export function lazyScreen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let screen: ComponentType<Props> | null = null
  const code: ScreenCode<Props> = {
    loaded: () => screen,
    async load() {
      screen = await loadPatiently(load)
      return screen
    },
  }
  return Object.assign((props: Props) => <LazyScreen code={code} screenProps={props} />, { load: code.load })
}

type ScreenCode<Props> = {
  loaded: () => ComponentType<Props> | null
  load: () => Promise<ComponentType<Props>>
}

type LazyScreenProps<Props> = { code: ScreenCode<Props>; screenProps: Props }

function LazyScreen<Props extends object>({ code, screenProps }: LazyScreenProps<Props>) {
  const [Screen, setScreen] = useState(code.loaded)
  const [failure, setFailure] = useState<ScreenNotLoaded | null>(null)

  useEffect(() => {
    if (Screen) return
    code.load().then(
      (loaded) => setScreen(() => loaded),
      (cause) => setFailure(new ScreenNotLoaded('screen_not_loaded', { cause })),
    )
  }, [Screen, code])

  if (failure) throw failure
  return Screen ? <Screen {...screenProps} /> : <Waiting />
}

// Phones have the code at hand: there a spinner would only flicker.
const patienceMs = 400

function Waiting() {
  const t = useTx()
  const [isLong, setIsLong] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), patienceMs)
    return () => clearTimeout(timer)
  }, [])
  if (!isLong) return null
  return (
    <View style={styles.waiting}>
      <ActivityIndicator color={darkColors.amberBright} aria-label={t('common.loading')} />
    </View>
  )
}

const styles = StyleSheet.create({ waiting: { flex: 1, alignItems: 'center', justifyContent: 'center' } })
