// Changing an irrigation controller's PIN. The PIN travels in no command: the controller's adapter takes it from the
// phone's protected storage, so it lies there before the controller knows it. After a lost answer the one before it stays there
// too.

import type { CommandReceipt } from '../../device-control'
import { isTidroPin } from '../../irrigation'
import { createQueues } from '../../platform/queue'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { stableCredentialAlias } from '../runtime/credential-store'

export function createPinOperations(hub: HubContext): Pick<DeviceHubOperations, 'updateTidroPin'> {
  const { credentials, runtime, inventory } = hub
  /** Each change may have to put back what it found, so a controller's changes go one after another. */
  const queueOf = createQueues()

  async function changePin(visit: YardVisit, deviceId: string, pin: string): Promise<CommandReceipt> {
    visit.confirm()
    const { accountId, yardId } = visit.scope
    const device = await visit.after(runtime.localDevices.getScoped(accountId, yardId, deviceId))
    const isRecognisable = device?.kind === 'irrigation-controller' && device.identityQuality === 'stable'
    if (!isRecognisable || !device.hardwareId) throw new Error('stable_hardware_identity_required')

    const alias = stableCredentialAlias(device.hardwareId)
    const putBack = await credentials.changeTidroPin(alias, pin)
    let receipt: CommandReceipt
    try {
      visit.confirm()
      receipt = await hub
        .get()
        .execute({ deviceId }, 'irrigation.password.update', { credentialAlias: alias })
    } catch (failure) {
      await putBack()
      throw failure
    }
    if (receipt.status === 'failed') await putBack()
    if (receipt.status === 'confirmed') {
      // From here on the controller has the new PIN, whatever else goes wrong.
      await credentials.setTidroPin(alias, pin).catch(() => {})
      await visit.after(
        runtime.localDevices.setCredentialAlias(accountId, yardId, deviceId, alias).catch(() => {}),
      )
      await inventory.refreshAfterChange(device)
    }
    return receipt
  }

  return {
    updateTidroPin: hub.changingYard(async (visit, deviceId, pin) => {
      if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
      return queueOf(deviceId)(() => changePin(visit, deviceId, pin))
    }),
  }
}
