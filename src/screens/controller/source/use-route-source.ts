/*
 * Gathers the account, yard, role, areas and feedback functions through hooks and passes them to
 * the builder of the source. A controller that is found gets a cloud source, any other id an
 * unavailable one. The choice is made while rendering, so neither builder may call hooks itself.
 */
import { useState } from 'react'
import { createIdempotentRequestTracker } from '../../../cloud'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useConnectionNow, useControllers } from '../../../state/controllers'
import { useErrorFeedback } from '../../../state/error-feedback'
import type { MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import { createCloudSource } from './cloud-source'
import { createUnavailableSource } from './unavailable-source'

/** The controller that a screen was opened for. Its `device` has another id while that one isn't known. */
export function useRouteSource(deviceId: string): MultiChannelLightRouteSource {
  const t = useTx()
  const controllers = useControllers()
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane(({ activeYard }) => activeYard?.id ?? null)
  // Without an active yard the role is 'guest' and the yard's id is null.
  const role = useCorvane(({ activeYard }) => activeYard?.role ?? 'guest')
  const areas = useCorvane((account) => account.areas)
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  // The initializer runs once per mount, so the trackers outlive single renders. Made anew on each
  // render, they would forget the requests they had already seen.
  const [requests] = useState(() => ({
    settings: createIdempotentRequestTracker(),
    groups: createIdempotentRequestTracker(),
  }))

  const controller = controllers.find(deviceId)
  const source = controller
    ? createCloudSource({
        controller,
        controllers,
        accountId,
        yardId,
        role,
        areas,
        t,
        notify: (text) => notify(text, { variant: 'warning' }),
        reportError,
        requests,
      })
    : createUnavailableSource(deviceId, controllers.refreshDetail)
  // The connection is replaced after the choice, so that this hook runs for both kinds of source
  // and the order of hooks stays the same.
  return { ...source, online: useConnectionNow(source.online) }
}
