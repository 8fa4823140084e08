import { useIsFocused } from '@react-navigation/native'
import type { ReactElement, ReactNode } from 'react'
import { Page } from '../platform/views/page'
import { useLostHeight } from '../platform/views/soft-keyboard'
import { ScreenGuard } from './screen-failure'

type ScreenLayoutProps = {
  children: ReactElement
  navigation: { getState(): { type: string; index: number }; goBack(): void }
}

/** Around every screen. Navigators call it themselves, so it can't use hooks. */
export function ScreenLayout({ children, navigation }: ScreenLayoutProps) {
  const { type, index } = navigation.getState()
  // Tabs have their bar, and lie inside a page.
  const isTab = type === 'tab'
  return (
    <ScreenPage isTab={isTab}>
      <ScreenGuard onBack={!isTab && index > 0 ? () => navigation.goBack() : null}>{children}</ScreenGuard>
    </ScreenPage>
  )
}

function ScreenPage({ isTab, children }: { isTab: boolean; children: ReactNode }) {
  const isInFront = useIsFocused()
  const lostHeight = useLostHeight()
  return (
    <Page isInFront={isInFront} style={{ flex: 1, paddingBottom: isTab ? 0 : lostHeight }}>
      {children}
    </Page>
  )
}
