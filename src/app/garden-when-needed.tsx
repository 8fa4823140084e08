// Devices, lights and schedules are most of the app's code. Whoever signs in doesn't wait for it: it's loaded once there is
// an account, or one whose deletion this phone has yet to finish, and while the sign-in form stands idle.

import { type ComponentType, type ReactNode, useEffect, useState } from 'react'
import { SHOW_CONTROLLER_STRIP_PREVIEW } from '../platform/build-flags'
import { keyValueStorage } from '../platform/key-value'
import { loadPatiently } from '../platform/wait'
import { BrandSplashScreen } from '../screens/account/brand-splash-screen'
import { useCorvane } from '../state/account'
import { isAccountBeingDeleted } from '../state/account-deletion/deletion-note'

type Providers = ComponentType<{ children?: ReactNode }>

const loadProviders = () =>
  loadPatiently(async () => (await import('./garden-providers')).GardenProviders, Number.POSITIVE_INFINITY)

// The form comes first, also on a slow phone.
const idleMs = 2000

/** Once there, the garden's providers stay: after signing out they have to tidy up. */
export function GardenWhenNeeded({ children }: { children: ReactNode }) {
  const authStatus = useCorvane((account) => account.authStatus)
  const [isNeeded, setIsNeeded] = useState(false)
  const [Providers, setProviders] = useState<Providers | null>(null)
  const isSignedOut = authStatus === 'signed-out'

  useEffect(() => {
    if (authStatus === 'loading' || isNeeded) return
    if (!isSignedOut || SHOW_CONTROLLER_STRIP_PREVIEW) return setIsNeeded(true)
    isAccountBeingDeleted(keyValueStorage).then((isNoted) => isNoted && setIsNeeded(true))
    const timer = setTimeout(loadProviders, idleMs)
    return () => clearTimeout(timer)
  }, [authStatus, isNeeded, isSignedOut])

  useEffect(() => {
    if (isNeeded) void loadProviders().then((loaded) => setProviders(() => loaded))
  }, [isNeeded])

  if (Providers) return <Providers>{children}</Providers>
  return isSignedOut ? children : <BrandSplashScreen />
}
