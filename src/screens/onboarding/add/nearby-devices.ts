// What the scan's list says of each device, and how a device gets from there into the garden.

import type { ScannedPeripheral } from '../../../ble'
import type { LocalDevice } from '../../../domain'
import { isFoundBy, type MessageKey, tx } from '../../../i18n'
import { type TidroDiscoveryIdentity, tidroBleDriver, tidroDiscoveryIdentity } from '../../../irrigation'
import { localLightCapabilities } from '../../../light-protocol'

/**
 * ' aa:bb' and 'AA:BB ' both become 'AA:BB'. Both sides of a comparison, and keys used for
 * lookups, have to pass through this.
 */
export const normalizeHardwareIdentity = (value: string): string => value.trim().toUpperCase()

export const isIrrigationController = ({ preferredDriverId }: ScannedPeripheral): boolean =>
  preferredDriverId === tidroBleDriver.id

/** The search finds any part of the names and models, whatever the case, and what the card says. */
export function matchingDevices(
  discovered: readonly ScannedPeripheral[],
  search: string,
): readonly ScannedPeripheral[] {
  // A blank search returns the very same array, without filtering or copying.
  if (!search.trim()) return discovered
  return discovered.filter((peripheral) => {
    const { name, localName, matches } = peripheral
    const models = matches.map(({ modelHint }) => modelHint ?? '')
    // The title is included so that a search also finds the words on the card. The empty list of
    // ids is enough, since only added depends on it.
    const { title } = presentPeripheral(peripheral, [])
    return isFoundBy(search, [title, name ?? '', localName ?? '', ...models].join(' '))
  })
}

export type NearbyDevicePresentation = { title: string; metadataLabel: string; added: boolean }

/**
 * The plain facts behind a card, already taken from the peripheral, so the presentation can be
 * tested without one.
 */
type NearbyDevice = {
  irrigation: boolean
  model: string
  irrigationDisplayName: string | null
  hardwareMac: string | null
  accountHardwareIds: readonly string[]
}

/**
 * A controller's title is its trimmed display name, or the model if that is blank; a strip gets a
 * translated title whatever its model. The translation can be passed in and defaults to tx.
 */
export function nearbyDevicePresentation(
  { irrigation, model, irrigationDisplayName, hardwareMac, accountHardwareIds }: NearbyDevice,
  translate: (key: MessageKey) => string = tx,
): NearbyDevicePresentation {
  return {
    title: irrigation ? irrigationDisplayName?.trim() || model : translate('devices.orvoBleStrip'),
    metadataLabel: model,
    added: hardwareMac !== null && isAdded(hardwareMac, accountHardwareIds),
  }
}

export function isAdded(hardwareMac: string, accountHardwareIds: readonly string[]): boolean {
  const identity = normalizeHardwareIdentity(hardwareMac)
  // Without the first check, a blank address would match a blank id in the account and look added.
  return identity !== '' && accountHardwareIds.some((id) => normalizeHardwareIdentity(id) === identity)
}

export function presentPeripheral(peripheral: ScannedPeripheral, accountHardwareIds: readonly string[]) {
  const irrigation = isIrrigationController(peripheral)
  const identity = identityOf(peripheral)
  const { matches, localName, name, hardwareMac } = peripheral
  // Goes from the advertised model over the first match's hint to the local name and the name,
  // skipping empty strings as well as missing values. A strip has no identity and starts at the
  // hint.
  const model = identity?.advertised.model || matches[0]?.modelHint || localName || name
  return nearbyDevicePresentation({
    irrigation,
    model: model || tx('management.unknownModel'),
    irrigationDisplayName: identity?.defaultName ?? null,
    hardwareMac,
    accountHardwareIds,
  })
}

/** What the name's field starts with. */
export function suggestedName(peripheral: ScannedPeripheral): string {
  if (!isIrrigationController(peripheral)) return tx('management.yardStrip')
  // Unlike the card's title, this doesn't fall back to the Bluetooth names: without a default name
  // or hint the field starts with a translated word.
  const name = identityOf(peripheral)?.defaultName || peripheral.matches[0]?.modelHint
  return name || tx('management.irrigationController')
}

/**
 * Strips give null here, so the irrigation parser is asked only about controllers.
 */
const identityOf = (peripheral: ScannedPeripheral): TidroDiscoveryIdentity | null =>
  isIrrigationController(peripheral) ? tidroDiscoveryIdentity(peripheral) : null

/**
 * Only the first match counts. A device without matches yields undefined, which isn't
 * 'local-exempt', so it needs cloud binding too.
 */
export const requiresCloudBinding = ({ matches }: Pick<ScannedPeripheral, 'matches'>): boolean =>
  matches[0]?.driver.cloudBindingRequirement !== 'local-exempt'

export type AddDeviceStage = 'details' | 'cloud-confirm' | 'wifi' | 'connecting'

export function nextStageAfterDeviceAdded(
  device: Pick<LocalDevice, 'kind' | 'capabilities'>,
): 'wifi' | 'complete' {
  // Needs both the kind and the capability, so a strip that can't take Wi-Fi goes straight on to
  // connecting.
  return device.kind === 'light-strip' && localLightCapabilities(device).wifiProvisioning
    ? 'wifi'
    : 'complete'
}

/** A device that is saved already isn't given up by closing the sheet: the way goes on to its screen. */
export function addDeviceSheetCloseAction({
  stage,
  adding,
  wifiBusy,
}: {
  stage: AddDeviceStage
  adding: boolean
  wifiBusy: boolean
}): 'blocked' | 'cancel-add' | 'continue-saved-device' {
  // Running work blocks closing at every stage, a busy Wi-Fi form at every stage but details. So
  // details with wifiBusy true and adding false still gives 'cancel-add'.
  if (adding || (stage !== 'details' && wifiBusy)) return 'blocked'
  return stage === 'details' || stage === 'cloud-confirm' ? 'cancel-add' : 'continue-saved-device'
}

/**
 * Opens the light only after connect has resolved; a rejection would skip open. A caller that
 * wants the screen in any case must catch the failure inside connect, as handOff does.
 */
export async function handoffAddedLightToDetail(
  device: Pick<LocalDevice, 'id' | 'kind'>,
  connect: (deviceId: string) => Promise<unknown>,
  open: (lightId: string) => void,
): Promise<void> {
  // Checked before connecting, so a device of another kind is rejected without any connection
  // attempt.
  if (device.kind !== 'light-strip') throw new Error('light_onboarding_device_kind_invalid')
  await connect(device.id)
  open(device.id)
}
