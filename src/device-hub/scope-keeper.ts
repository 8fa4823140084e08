// Moves the hub from one yard to the next. Between two scopes nothing stays: no link, no scan, no value.

import { sameBleId } from '../ble'
import type { WorkspaceScope } from '../device-control'
import type { DeviceHubValues } from './hub'
import type { HubAccount, HubContext, YardVisit } from './hub-context'
import { scopeToken } from './runtime/device-runtime'

/** Gives the function that ends it. `clear` empties the hub. */
export function followAccount(
  hub: HubContext,
  clear: (values: Pick<DeviceHubValues, 'loading'>) => void,
  onEntered: (isOtherYard: boolean) => void,
): () => void {
  const { account, scopes } = hub
  let entered: YardVisit | null = null

  // The old scope is left before the next is entered: the other way round, `leaveScope` would take
  // away the time zone resolver just set.
  function change() {
    if (entered) leaveScope(hub, entered.scope)
    // Read before `entered` is replaced, so a new visit to the same yard can be told from a move.
    const previousKey = entered?.scope.key
    entered = hub.visitYard()
    enterScope(hub, entered, () => clear({ loading: entered !== null }))
    if (entered) onEntered(entered.scope.key !== previousKey)
  }

  const stop = account.subscribe(() => {
    scopes.update(workspaceOf(account.getState()))
    // While nothing is entered, a null key counts as unchanged, so the hub isn't emptied again by
    // such account updates.
    const isUnchanged = entered ? entered.isCurrent() : scopes.key() === null
    if (!isUnchanged) change()
  })
  scopes.update(workspaceOf(account.getState()))
  // Run without a check, so the hub is emptied at the start even if nobody is signed in.
  change()
  return () => {
    stop()
    if (entered) leaveScope(hub, entered.scope)
  }
}

export const workspaceOf = ({ authStatus, accountId, activeYard }: HubAccount) =>
  authStatus === 'signed-in' && accountId && activeYard
    ? { accountId, yardId: activeYard.id, role: activeYard.role }
    : null

function leaveScope({ runtime }: HubContext, scope: WorkspaceScope) {
  runtime.lightRuntime.setTimeZoneResolver(null)
  void runtime.central.setStateRestorationAuthorizer(null)
  runtime.stateAggregator.deactivateScope(scopeToken(scope))
}

function enterScope(hub: HubContext, visit: YardVisit | null, clear: () => void) {
  const { runtime, runtimeStore, account } = hub
  const { lightRuntime, stateAggregator, applicationService, central } = runtime
  if (visit) {
    // The zone is looked up at each call, not kept from the entry; another yard's zone is refused
    // with an error.
    lightRuntime.setTimeZoneResolver(() => {
      visit.confirm()
      const { activeYard } = account.getState()
      if (activeYard?.id !== visit.scope.yardId) throw new Error('light_timezone_invalid')
      return activeYard.timeZone
    })
    stateAggregator.activateScope(scopeToken(visit.scope))
  } else {
    stateAggregator.clear()
  }
  clear()

  hub
    .get()
    .stopScan()
    .catch(() => {})
  // A failed disconnection is swallowed, so the step after it runs all the same.
  const disconnected = applicationService.disconnectAll().catch(() => {})
  // A link that the system kept is taken up again only once those of the old scope are gone.
  void disconnected.then(() => {
    // Disconnecting takes a while. If this visit has ended by then, its authorizer must not
    // replace that of a newer one.
    if (!visit?.isCurrent()) return
    return central.setStateRestorationAuthorizer(async ({ peripheralId, driverId }) => {
      const { accountId, yardId } = visit.scope
      visit.confirm()
      const device = await visit.after(runtime.localDevices.findByBleLocator(accountId, yardId, peripheralId))
      // A kept link is accepted only for a device found in this account and yard, and with the
      // same driver.
      return device !== null && sameBleId(device.driverId, driverId)
    })
  })
  runtimeStore.getState().reset()
}
