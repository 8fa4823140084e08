import { type ReactElement, Suspense } from 'react'

/** Around every screen: while its code is loaded only the navigator's own ground shows. */
export const ScreenLayout = ({ children }: { children: ReactElement }) => (
  <Suspense fallback={null}>{children}</Suspense>
)
