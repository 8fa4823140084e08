/*
 * Gives the rest of the program one object for the stored devices, their Bluetooth bindings,
 * endpoints, observations, cloud power and onboarding journal. Each call asks the provider for the
 * database and hands it, with the current time where a write needs one, to a function of the
 * module that knows the rules; a few short queries are written out here. Scoped methods take
 * account, yard and id together, so a device of another yard counts as absent. Of the direct
 * writes, a miss shows as a number of changed rows other than one and becomes an error. The object
 * itself keeps no records in memory, so what one method writes the next one reads from the
 * database.
 */
import type {
  BleBinding,
  DeviceObservation,
  DeviceStateSnapshot,
  LocalDevice,
  LocalDeviceEndpoint,
  PlainRecord,
} from '../domain'
import { trueNow } from '../platform/clock'
import type { SqlValue } from '../platform/sqlite'
import { saveRecoveredIdentity, setCredentialAlias, updateLocator } from './ble-bindings'
import { type StoredCloudPower, saveCloudPower, selectCloudPower } from './cloud-power'
import { findObservation, saveObservation, selectObservations } from './device-observations'
import {
  findBleBinding,
  findDeviceByCloudId,
  findDeviceByHardwareId,
  findDeviceById,
  findDeviceByLocator,
  findDeviceInYard,
  marks,
  normalizeHardwareId,
  selectBleBindings,
  selectDevices,
  selectEndpoints,
} from './device-rows'
import { forgetAccount } from './forget-account'
import { getLocalDatabase, type LocalDatabaseProvider } from './local-database'
import {
  beginOnboarding,
  finishOnboarding,
  type NewOnboarding,
  type OnboardingJournalEntry,
  type OnboardingPatch,
  selectStaleOnboarding,
  updateOnboarding,
} from './onboarding-journal'
import { type LocalDeviceRemovalResult, type RemovalGuard, removeDevice } from './remove-device'
import { type LocalDeviceSaveInput, saveDevice } from './save-device'
import { type CloudDeviceSyncInput, syncCloudDevice, syncCloudDevices } from './sync-cloud-device'

/** Null clears the area; a field left out keeps its value. */
export type DeviceMetadataPatch = {
  displayName?: string
  areaId?: string | null
  homeVisible?: boolean
}

/** The devices known on this phone, with their last known state and the journal of devices being added. */
export class LocalDeviceRepository {
  /**
   * A function and not a handle: it is awaited in each method, so building the repository opens
   * nothing.
   */
  readonly #database: LocalDatabaseProvider
  /**
   * Asked anew for each write that needs a time. The functions it is passed to receive a number
   * and need no clock of their own.
   */
  readonly #now: () => number

  /**
   * Both arguments have defaults for the running app; tests pass their own database and a time
   * they can move.
   */
  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase, now = trueNow) {
    this.#database = databaseProvider
    this.#now = now
  }

  /** The yard's devices, the one changed last first. */
  async list(accountId: string, yardId: string): Promise<LocalDevice[]> {
    // The text holds the condition and the order together, and its two marks are filled by account
    // and yard in that sequence.
    return selectDevices(await this.#database(), 'account_id = ? AND yard_id = ? ORDER BY updated_at DESC', [
      accountId,
      yardId,
    ])
  }

  /**
   * The id may be the record's own or the cloud's. Callers that go on to write by record id should
   * take it from the result.
   */
  async getScoped(accountId: string, yardId: string, id: string): Promise<LocalDevice | null> {
    return findDeviceInYard(await this.#database(), accountId, yardId, id)
  }

  /** In any account. */
  async getById(id: string): Promise<LocalDevice | null> {
    return findDeviceById(await this.#database(), id)
  }

  /** In any yard of the account. */
  async findByStableHardwareId(accountId: string, hardwareId: string): Promise<LocalDevice | null> {
    return findDeviceByHardwareId(await this.#database(), accountId, hardwareId)
  }

  /** In any yard of the account. */
  async findByCloudDeviceId(accountId: string, cloudDeviceId: string): Promise<LocalDevice | null> {
    return findDeviceByCloudId(await this.#database(), accountId, cloudDeviceId)
  }

  /**
   * Compared without regard to case or outer spaces. A device in another yard gives null even when
   * the locator matches.
   */
  async findByBleLocator(accountId: string, yardId: string, locator: string): Promise<LocalDevice | null> {
    return findDeviceByLocator(await this.#database(), locator, 'account_id = ? AND yard_id = ?', [
      accountId,
      yardId,
    ])
  }

  async findByBleLocatorForAccount(accountId: string, locator: string): Promise<LocalDevice | null> {
    return findDeviceByLocator(await this.#database(), locator, 'account_id = ?', [accountId])
  }

  async listBleLocatorsForAccount(accountId: string): Promise<string[]> {
    // A binding is reached through its device, which is what holds the account. DISTINCT gives a
    // locator once even if several devices have it.
    return this.#listTexts(
      `SELECT DISTINCT peripheral_locator AS text
      FROM local_transport_bindings JOIN local_devices ON local_devices.id = device_id
      WHERE account_id = ? AND route = 'ble' AND TRIM(peripheral_locator) <> ''`,
      [accountId],
    )
  }

  /** Of all its yards, or of these. */
  async listStableHardwareIdsForAccount(
    accountId: string,
    yardIds: readonly string[] | null = null,
  ): Promise<string[]> {
    // Null yards mean no filter. Otherwise the marks and the values are made from the same list,
    // and the account stands first in both the text and the parameters, so the two must be changed
    // together. The test on TRIM drops null ids as well as blank ones, because a comparison with
    // null is not true in SQL.
    return this.#listTexts(
      `SELECT DISTINCT hardware_id AS text FROM local_devices
      WHERE account_id = ? AND identity_quality = 'stable' AND TRIM(hardware_id) <> ''
        ${yardIds ? `AND yard_id IN (${marks(yardIds)})` : ''}`,
      [accountId, ...(yardIds ?? [])],
    )
  }

  /** Which yard of the account has a device, by its stable hardware id. */
  async listYardIdsByHardwareId(accountId: string): Promise<Record<string, string>> {
    const database = await this.#database()
    const { rows } = await database.execute(
      `SELECT hardware_id, yard_id FROM local_devices
      WHERE account_id = ? AND identity_quality = 'stable' AND TRIM(hardware_id) <> ''`,
      [accountId],
    )
    // The ids are the keys, so each appears once; if two rows had the same id, the later row would
    // decide the yard.
    return Object.fromEntries(
      (rows as { hardware_id: string; yard_id: string }[]).map((row) => [row.hardware_id, row.yard_id]),
    )
  }

  async getBleBinding(deviceId: string): Promise<BleBinding | null> {
    return findBleBinding(await this.#database(), deviceId)
  }

  /** Of all devices of the yard. */
  async listBleBindings(accountId: string, yardId: string): Promise<BleBinding[]> {
    return selectBleBindings(
      await this.#database(),
      'device_id IN (SELECT id FROM local_devices WHERE account_id = ? AND yard_id = ?)',
      [accountId, yardId],
    )
  }

  async getBleBindingScoped(accountId: string, yardId: string, deviceId: string): Promise<BleBinding | null> {
    // The binding query knows nothing of accounts, so the yard is checked on the device first. The
    // lookup also turns a cloud id into the record id under which the binding is stored. No device
    // gives null, and the second query is not run.
    const device = await this.getScoped(accountId, yardId, deviceId)
    return device && this.getBleBinding(device.id)
  }

  async listEndpoints(deviceId: string): Promise<LocalDeviceEndpoint[]> {
    return selectEndpoints(await this.#database(), deviceId)
  }

  /** Of all devices, whosever they are. */
  async listIds(): Promise<string[]> {
    return this.#listTexts('SELECT id AS text FROM local_devices', [])
  }

  /** In any account. */
  async isHardwareIdStored(hardwareId: string): Promise<boolean> {
    const database = await this.#database()
    // Hardware ids are stored trimmed and in capitals, so the argument gets the same treatment;
    // otherwise 'aa:bb' would miss 'AA:BB'.
    const { rows } = await database.execute('SELECT 1 FROM local_devices WHERE hardware_id = ? LIMIT 1', [
      normalizeHardwareId(hardwareId),
    ])
    return rows.length > 0
  }

  /** Devices may share a PIN: ask before deleting one from secure storage. */
  async isCredentialAliasBound(alias: string): Promise<boolean> {
    const database = await this.#database()
    // The alias is compared exactly as given, while setting one trims it: ask for 'pin-1' and not
    // ' pin-1 '.
    const { rows } = await database.execute(
      'SELECT 1 FROM local_transport_bindings WHERE credential_alias = ? LIMIT 1',
      [alias],
    )
    return rows.length > 0
  }

  /** Gives the stored device, which keeps its id when the same device was there before. */
  async save(input: LocalDeviceSaveInput): Promise<LocalDevice> {
    return saveDevice(await this.#database(), input, this.#now())
  }

  /**
   * Fields the input leaves out, such as capabilities or homeVisible, keep their stored values.
   */
  async syncCloudDevice(input: CloudDeviceSyncInput): Promise<LocalDevice> {
    return syncCloudDevice(await this.#database(), input, this.#now())
  }

  /** One that can't be stored leaves the others. */
  async syncCloudDevices(
    inputs: readonly CloudDeviceSyncInput[],
  ): Promise<PromiseSettledResult<LocalDevice>[]> {
    // The time is read once for the whole batch, so devices changed together get the same
    // updatedAt. The results stand in the order of the inputs.
    return syncCloudDevices(await this.#database(), inputs, this.#now())
  }

  async updateMetadata(accountId: string, yardId: string, id: string, patch: DeviceMetadataPatch) {
    // The caller may pass the cloud id, while the update goes by record id. When nothing is found
    // the id is used as given; the update then matches no row and reports the device as not found.
    const device = await this.getScoped(accountId, yardId, id)
    // For name and visibility null means keep, which COALESCE does. The area can itself be set to
    // null, so a flag before it says whether it was given: null becomes 1 and null and clears the
    // area, undefined becomes 0 and null and keeps it. The visibility is turned into 0 or 1, and
    // false must not be mistaken for absent, hence the test against null.
    await this.#updateDevice(
      `UPDATE local_devices SET
        display_name = COALESCE(?, display_name),
        area_id = CASE WHEN ? THEN ? ELSE area_id END,
        home_visible = COALESCE(?, home_visible),
        updated_at = ?
      WHERE id = ? AND account_id = ? AND yard_id = ?`,
      [
        patch.displayName ?? null,
        Number(patch.areaId !== undefined),
        patch.areaId ?? null,
        patch.homeVisible == null ? null : Number(patch.homeVisible),
        this.#now(),
        device?.id ?? id,
        accountId,
        yardId,
      ],
    )
  }

  /**
   * Replaces the capabilities as a whole, along with their schema version. The id goes straight
   * into the update, so it has to be the record id; the cloud id is not looked up here.
   */
  async updateCapabilities(
    accountId: string,
    yardId: string,
    id: string,
    capabilitySchemaVersion: number,
    capabilities: PlainRecord,
  ) {
    await this.#updateDevice(
      `UPDATE local_devices SET capability_schema_version = ?, capability_json = ?, updated_at = ?
      WHERE id = ? AND account_id = ? AND yard_id = ?`,
      [capabilitySchemaVersion, JSON.stringify(capabilities), this.#now(), id, accountId, yardId],
    )
  }

  /**
   * For a device whose peripheral id has changed. The alias of its PIN stays on the binding, and
   * the time given becomes the time of discovery.
   */
  async updateBlePeripheralLocator(accountId: string, yardId: string, id: string, locator: string) {
    await updateLocator(await this.#database(), { accountId, yardId, id }, locator, this.#now())
  }

  /**
   * Makes the identity stable and creates the binding if there was none. A hardware id that
   * another device of the account holds is refused, and then no binding is made.
   */
  async saveRecoveredBleIdentity(
    accountId: string,
    yardId: string,
    id: string,
    hardwareId: string,
    locator: string,
  ) {
    const identity = { hardwareId, locator }
    await saveRecoveredIdentity(await this.#database(), { accountId, yardId, id }, identity, this.#now())
  }

  /**
   * Null clears the alias and a blank one is refused. The device must already have a binding, as
   * this does not create one.
   */
  async setCredentialAlias(accountId: string, yardId: string, id: string, alias: string | null) {
    await setCredentialAlias(await this.#database(), { accountId, yardId, id }, alias)
  }

  /** An observation that is older than the stored one changes nothing. */
  async saveObservation(observation: DeviceObservation) {
    // The current time goes along as a separate argument, apart from what the observation itself
    // carries.
    await saveObservation(await this.#database(), observation, this.#now())
  }

  async getObservation(deviceId: string): Promise<DeviceStateSnapshot | null> {
    return findObservation(await this.#database(), deviceId)
  }

  /** Of all devices of the yard. */
  async listObservations(accountId: string, yardId: string): Promise<DeviceStateSnapshot[]> {
    return selectObservations(await this.#database(), accountId, yardId)
  }

  async saveCloudPower(powers: readonly StoredCloudPower[]) {
    const database = await this.#database()
    // One after the other on the same handle. A power that fails ends the loop with its error, and
    // those after it are not tried.
    for (const power of powers) await saveCloudPower(database, power)
  }

  /** Of all light strips of the yard. */
  async listCloudPower(accountId: string, yardId: string): Promise<StoredCloudPower[]> {
    return selectCloudPower(await this.#database(), accountId, yardId)
  }

  /**
   * The id in the returned entry is what the later updates and the finish need, so the caller has
   * to hold on to it.
   */
  async beginOnboarding(attempt: NewOnboarding): Promise<OnboardingJournalEntry> {
    return beginOnboarding(await this.#database(), attempt, this.#now())
  }

  /**
   * Fields left out of the patch stay and null clears. An id that is gone is an error even for an
   * empty patch.
   */
  async updateOnboarding(id: string, patch: OnboardingPatch) {
    await updateOnboarding(await this.#database(), id, patch, this.#now())
  }

  /**
   * An id that has already been finished is not an error, so this can be repeated.
   */
  async finishOnboarding(id: string) {
    await finishOnboarding(await this.#database(), id)
  }

  /** The entries of every account whose last change is earlier. */
  async listStaleOnboarding(before: number): Promise<OnboardingJournalEntry[]> {
    return selectStaleOnboarding(await this.#database(), before)
  }

  /**
   * For callers who expect the device to exist: the null of the unguarded removal becomes an error
   * here.
   */
  async removeScoped(accountId: string, yardId: string, id: string): Promise<LocalDeviceRemovalResult> {
    const result = await this.removeScopedRecord(accountId, yardId, id)
    if (!result) throw new Error('local_device_not_found')
    return result
  }

  /** Removes nothing, and gives null, when the device or the caller's yard has changed in the meantime. */
  async removeCachedScoped(
    accountId: string,
    yardId: string,
    expected: RemovalGuard['expected'] & Pick<LocalDevice, 'id'>,
    isCurrent: () => boolean,
  ): Promise<LocalDeviceRemovalResult | null> {
    // The id is taken from the expected device, so the record that is removed and the one that is
    // compared can't differ.
    return this.removeScopedRecord(accountId, yardId, expected.id, { expected, isCurrent })
  }

  /**
   * The common path of the removals. Without a guard nothing beyond account, yard and id is passed
   * on, and what null means is left to the caller.
   */
  async removeScopedRecord(
    accountId: string,
    yardId: string,
    id: string,
    guard?: RemovalGuard,
  ): Promise<LocalDeviceRemovalResult | null> {
    return removeDevice(await this.#database(), { accountId, yardId, id }, guard)
  }

  /** Removes all the records of the account. */
  async forgetAccount(accountId: string) {
    await forgetAccount(await this.#database(), accountId)
  }

  /**
   * For statements that name one device by id, account and yard. Exactly one row must change, so a
   * wrong yard and an unknown id give the same error.
   */
  async #updateDevice(sql: string, params: readonly SqlValue[]) {
    const database = await this.#database()
    const { rowsAffected } = await database.execute(sql, params)
    if (rowsAffected !== 1) throw new Error('local_device_not_found')
  }

  /**
   * Each query must name its single column text, because the rows are read by that name.
   */
  async #listTexts(sql: string, params: readonly SqlValue[]) {
    const database = await this.#database()
    const { rows } = await database.execute(sql, params)
    return (rows as { text: string }[]).map((row) => row.text)
  }
}
