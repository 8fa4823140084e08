import { useIsFocused } from '@react-navigation/native'
import type { ReactElement, ReactNode } from 'react'
import { View } from 'react-native'
import { useReturningFocus } from '../platform/views/returning-focus'
import { useLostHeight } from '../platform/views/soft-keyboard'
import { ScreenGuard } from './screen-failure'

type ScreenLayoutProps = {
  children: ReactElement
  navigation: { getState(): { type: string; index: number }; goBack(): void }
}

/** Around every screen. */
export function ScreenLayout({ children, navigation }: ScreenLayoutProps) {
  const { type, index } = navigation.getState()
  // Tabs have their bar, and lie inside a page.
  if (type === 'tab') return <ScreenGuard onBack={null}>{children}</ScreenGuard>
  return (
    <Page>
      <ScreenGuard onBack={index > 0 ? () => navigation.goBack() : null}>{children}</ScreenGuard>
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
