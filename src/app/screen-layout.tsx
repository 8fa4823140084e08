import { useIsFocused } from '@react-navigation/native'
import { type ReactElement, type ReactNode, Suspense, useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useReturningFocus } from '../platform/views/returning-focus'
import { useLostHeight } from '../platform/views/soft-keyboard'
import { darkColors } from '../ui'
import { ScreenGuard } from './screen-failure'

type ScreenLayoutProps = {
  children: ReactElement
  navigation: { getState(): { type: string; index: number }; goBack(): void }
}

/** Around every screen, whose code is loaded when it is first opened. */
export function ScreenLayout({ children, navigation }: ScreenLayoutProps) {
  const { type, index } = navigation.getState()
  const content = <Suspense fallback={<Waiting />}>{children}</Suspense>
  // Tabs have their bar, and lie inside a page.
  if (type === 'tab') return <ScreenGuard onBack={null}>{content}</ScreenGuard>
  return (
    <Page>
      <ScreenGuard onBack={index > 0 ? () => navigation.goBack() : null}>{content}</ScreenGuard>
    </Page>
  )
}

function Page({ children }: { children: ReactNode }) {
  const focus = useReturningFocus(useIsFocused())
  return (
    <View {...focus} style={{ flex: 1, paddingBottom: useLostHeight() }}>
      {children}
    </View>
  )
}

// Phones have the code at hand: there a spinner would only flicker.
const patienceMs = 400

function Waiting() {
  const [isLong, setIsLong] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), patienceMs)
    return () => clearTimeout(timer)
  }, [])
  if (!isLong) return null
  return (
    <View style={styles.waiting}>
      <ActivityIndicator color={darkColors.amberBright} />
    </View>
  )
}

const styles = StyleSheet.create({ waiting: { flex: 1, alignItems: 'center', justifyContent: 'center' } })
