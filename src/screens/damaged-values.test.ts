// A failing phone spoils single values of its database, and SQLite gives them as they are. Here that happens to every column
// in turn, and whatever the app shows then, without a network, lacks no more than the record that was spoiled.

import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { DeviceRuntimeState } from '../device-hub'
import { TidroRepository } from '../irrigation'
import { wateringProgram } from '../irrigation/model/programs/program.fixture'
import type { SqlRow, SqlValue } from '../platform/sqlite'
import { finished, hubGarden } from '../simulator/hub-garden.fixture'
import { SimulatedIrrigationController } from '../simulator/irrigation-controller/irrigation-controller'
import { scheduleOf } from '../state/schedules/schedules.fixture'
import type { LocalDatabase } from '../storage/local-database'
import { LocalDeviceRepository } from '../storage/local-device-repository'
import { LocalScheduleRepository } from '../storage/local-schedule-repository'
import { createTidroDevice } from './irrigation/device/create-tidro-device'
import { createProgramSyncPort, syncLatestProgram } from './irrigation/programs/program-sync'

/** What the app shows of a record begins with this. Of other tables it shows nothing, whatever happens there. */
const namesOf: Record<string, (row: SqlRow) => string> = {
  // As names are compared by their beginning, a spoiled device row may cost all that is shown of
  // this device, its sites and programs included.
  local_devices: ({ id }) => `device ${id}`,
  local_transport_bindings: ({ device_id }) => `device ${device_id} binding`,
  local_device_endpoints: ({ device_id }) => `device ${device_id} power`,
  local_device_state_snapshots: ({ device_id }) => `device ${device_id} state`,
  tidro_device_preferences: ({ device_id }) => `device ${device_id} preferences`,
  tidro_sites: ({ device_id, site_number }) => `device ${device_id} site ${site_number}`,
  // This also covers the entry that ends in "runs", so a spoiled program may cost both its draft
  // and its confirmed form.
  tidro_programs: ({ device_id, slot }) => `device ${device_id} program ${slot}`,
  tidro_records: ({ device_id }) => `device ${device_id} records`,
  tidro_program_backups: ({ id }) => `backup ${id}`,
  local_schedules: ({ id }) => `schedule ${id}`,
}

/** The app fills them in no garden yet, but for the copy of the account, which its own tests damage. */
const emptyTables = [
  'light_diy_programs',
  'local_light_groups',
  'local_light_group_members',
  'local_scenes',
  'local_scene_actions',
  'offline_workspace_cache',
  'light_schedule_id_allocator',
]

// Takes what the app shows of an undamaged database as the measure, then spoils one value at a
// time, starts the app again and compares. Losses are gathered in a set, so a failure lists them
// all at once and names a column and what it costs only once.
test('a spoiled value costs no more than its record', async () => {
  const { database, read } = await usedPhone()
  const tables = await readTables(database)
  // Tables without rows can't be damaged. A new table that usedPhone leaves empty fails here until
  // it is filled or listed.
  expect([...tables].flatMap(([name, rows]) => (rows.length === 0 ? name : []))).toEqual(emptyTables)
  const whole = await read()
  await database.execute('PRAGMA foreign_keys = OFF')
  const lost = new Set<string>()
  for (const { table, row, column, damaged } of damagesOf(tables)) {
    // Each damage starts from the whole content. Otherwise the damages would add up, and a loss
    // couldn't be put down to one column.
    await restore(database, tables)
    await database.execute(`UPDATE ${table} SET ${column} = ? WHERE rowid = ?`, [damaged, row.place ?? null])
    const left = await read()
    // No shown name begins with "nothing", so for a table without an entry in namesOf every change
    // counts as a loss.
    const own = namesOf[table]?.(row) ?? 'nothing'
    for (const [name, value] of whole) {
      // A changed value counts like a missing one. If site 3 of a device is spoiled, its own entry
      // may differ, but a difference at site 4 is noted. Names that appear only after the damage
      // aren't looked at.
      if (left.get(name) !== value && !name.startsWith(own)) lost.add(`${table}.${column} costs ${name}`)
    }
  }
  expect([...lost]).toEqual([])
}, 120_000)

/** Whose owner has two irrigation controllers, and two of everything that a phone stores. */
async function usedPhone() {
  const { accountId, database, openApp, radio, switches, yard } = await hubGarden()
  const getDatabase = async () => database
  const repository = new TidroRepository(getDatabase)
  const schedules = new LocalScheduleRepository(getDatabase)

  // Each call opens the app anew on the same database, so a later start sees just what was stored
  // before.
  async function start() {
    const app = await openApp()
    const sources = {
      hub: { getState: app.get, subscribe: app.subscribe },
      account: app.account,
      runtime: createStore<Pick<DeviceRuntimeState, 'sessions'>>()(() => ({ sessions: new Map() })),
      repository,
    }

    /** Gives what a controller's page shows, once it has tried to connect. */
    async function visit(deviceId: string, act = async () => {}) {
      const reports = { notify: () => {}, reportError: () => {} }
      const page = createTidroDevice({ ...sources, ...reports, deviceId, leave: () => {} })
      const close = page.start()
      page.setFocused(true)
      // Simulated time moves on in steps of 50 ms until the page has neither to load nor to
      // connect, whether or not the connection came about.
      while (page.getState().loading || page.getState().connecting) await vi.advanceTimersByTimeAsync(50)
      await act()
      close()
      return page.getState()
    }
    return { ...app, sources, visit }
  }

  const app = await start()
  const second = new SimulatedIrrigationController({ id: 'second', mac: [2, 3, 4, 5, 6, 7] })
  radio.add(second)
  const lawn = { name: 'Lawn', areaId: null, homeVisible: true, peripheral: await app.find(second) }
  const controllers = [await app.addController(), await finished(app.hub.addDevice(lawn))]
  for (const { id: deviceId } of controllers) {
    const program = wateringProgram({ startTimesSeconds: [6 * 3600] })
    await repository.saveProgramDraft(deviceId, program)
    const write = () => syncLatestProgram(createProgramSyncPort(app.sources), deviceId, program.slot)
    // The program is sent while the page is open, because visit runs this before it closes the
    // page.
    await app.visit(deviceId, async () => void (await finished(write())))
    await repository.updateProtocolCapability(deviceId, '01.02', { programReadback: true })
    const run = { deviceId, siteNumber: 1, mode: 1, resultCode: 0, durationSeconds: 60 }
    // Two records that differ only in their start, so that the first and the last row of the table
    // aren't the same.
    await repository.importRecords(
      deviceId,
      [1, 2].map((startedAtSeconds) => ({ ...run, startedAtSeconds })),
    )
    const programs = await repository.listPrograms(deviceId)
    const backup = {
      accountId,
      yardId: yard.id,
      name: deviceId,
      model: 'RQ164TN',
      selectedProgramSlot: 1 as const,
    }
    await repository.createBackup({ ...backup, programs })
    await schedules.save(accountId, yard.id, scheduleOf('strip', `of ${deviceId}`))
    const attempt = { accountId, yardId: yard.id, driverId: 'tidro-rq16xtn', stage: 'connected' as const }
    const found = { peripheralLocator: 'elsewhere', hardwareId: null, credentialAlias: null }
    // An attempt that is begun and left unfinished, so that this table has rows to damage as well.
    await new LocalDeviceRepository(getDatabase).beginOnboarding({ ...attempt, ...found })
  }
  app.stop()
  // Set only after the garden is filled, as adding and syncing come first. From here on each read
  // has to do with what the phone has stored.
  switches.faults.set('*', 'dropped')

  /** Everything that the app shows after a start, by name. */
  async function read() {
    const { get, stop, visit } = await start()
    const { bleBindings, cloudPower, deviceStateSnapshots, devices } = get()
    const shown: Record<string, unknown> = {}
    // The time of the last change is left out, so a device that was merely written again doesn't
    // count as different.
    for (const { updatedAt: _, ...device } of devices) {
      const name = `device ${device.id}`
      shown[name] = device
      shown[`${name} binding`] = bleBindings[device.id]?.peripheralLocator
      shown[`${name} power`] = cloudPower[device.id]
      shown[`${name} state`] = deviceStateSnapshots[device.id]?.observation.state
      if (device.kind !== 'irrigation-controller') continue
      const page = await visit(device.id)
      // This name begins with the device but with none of its parts. A spoiled site or program
      // that keeps the page from connecting is therefore a loss.
      shown[`${name} is connected`] = page.connected
      shown[`${name} records`] = page.records
      shown[`${name} preferences`] = [page.showDisabledSites, page.batteryReminder, page.selectedSlot]
      for (const site of page.sites) shown[`${name} site ${site.number}`] = site
      for (const program of page.programs) shown[`${name} program ${program.slot}`] = program
      for (const program of page.confirmedPrograms) shown[`${name} program ${program.slot} runs`] = program
    }
    for (const each of await schedules.listReadable(accountId, yard.id)) shown[`schedule ${each.id}`] = each
    for (const each of await repository.listBackups(accountId, yard.id, 'RQ164TN')) {
      shown[`backup ${each.id}`] = each
    }
    stop()
    // As strings the values can be compared with a plain !==, although every read builds new
    // objects.
    return new Map(Object.entries(shown).map(([name, value]) => [name, JSON.stringify(value)]))
  }
  return { database, read }
}

type Tables = ReadonlyMap<string, readonly SqlRow[]>

async function readTables(database: LocalDatabase): Promise<Tables> {
  const { rows } = await database.execute(
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`,
  )
  const tables = new Map<string, readonly SqlRow[]>()
  for (const { name } of rows) {
    // The rowid is read along as "place". It finds the row for the damage and lets restore put the
    // row back under the same number.
    tables.set(String(name), (await database.execute(`SELECT rowid AS place, * FROM ${name}`)).rows)
  }
  return tables
}

/**
 * Everything happens in one transaction, so no half-filled table is left behind if an insert
 * fails.
 */
async function restore(database: LocalDatabase, tables: Tables) {
  await database.transaction(async (transaction) => {
    for (const [table, rows] of tables) {
      await transaction.execute(`DELETE FROM ${table}`)
      for (const { place, ...row } of rows) {
        // The place comes first because rowid is the first column below. Both lists are joined
        // with commas inside the string: columns id and name give "(rowid, id,name) VALUES
        // (?,?,?)".
        const values = [place ?? null, ...Object.values(row)]
        const marks = values.map(() => '?')
        await transaction.execute(
          `INSERT INTO ${table} (rowid, ${Object.keys(row)}) VALUES (${marks})`,
          values,
        )
      }
    }
  })
}

/** Of every column, in the first and the last row. */
const damagesOf = (tables: Tables) =>
  [...tables].flatMap(([table, rows]) =>
    [...new Set([...rows.slice(0, 1), ...rows.slice(-1)])].flatMap((row) =>
      Object.entries(row)
        .filter(([column]) => column !== 'place')
        .flatMap(([column, value]) => spoil(value).map((damaged) => ({ table, row, column, damaged }))),
    ),
  )

/** What becomes of a value when a letter or a bit of it is lost. */
function spoil(value: SqlValue | undefined): SqlValue[] {
  // For whole numbers from 0 to below 2 ** 40 this sets a single bit: 1 becomes 1099511627777,
  // which a number still holds exactly.
  if (typeof value === 'number') return [value + 2 ** 40]
  // Null and binary values aren't spoiled.
  if (typeof value !== 'string') return []
  // JSON is damaged in two ways: {"a":1} becomes {}, which can be read but lacks its members, and
  // {"a":1~, which can't be parsed.
  const withoutMembers = value.startsWith('{') ? ['{}'] : value.startsWith('[{') ? ['[{}]'] : []
  return [...withoutMembers, `${value.slice(0, -1)}~`]
}
