// What the repositories add to SQLite's own work: the statements that they execute are executed once more on a bare
// connection, which has them prepared already.

import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import type { SqlValue } from '../src/platform/sqlite'
import { openTestDatabase } from '../src/storage/database.fixture'
import { getLocalDatabase, type LocalDatabase } from '../src/storage/local-database'
import { LocalDeviceRepository } from '../src/storage/local-device-repository'
import { LocalGardenRepository } from '../src/storage/local-garden-repository'
import { migrations } from '../src/storage/migrations'
import { tellGoal } from './goals'

/**
 * Devices are numbered from 0 to 999. The last group, 199, has the members 199 to 208, so the
 * groups refer to devices that exist.
 */
const deviceCount = 1000
const groupCount = 200
const rounds = 25

type Statement = { sql: string; params: readonly SqlValue[] }

type Repositories = { devices: LocalDeviceRepository; garden: LocalGardenRepository }

const number = (count: number) => Array.from({ length: count }, (_, index) => index)
const yard = { accountId: 'account', yardId: 'yard' }

/**
 * Each name is also the key under which the recorded statements are found again. The order matters
 * in both runs: "list the groups" reads what "save groups of ten" has written before it.
 */
const operations: Record<string, (repositories: Repositories, round: number) => Promise<unknown>> = {
  'find each device': async ({ devices }) => {
    for (const index of number(deviceCount)) await devices.getScoped('account', 'yard', `device-${index}`)
  },
  'list all devices': ({ devices }) => devices.list('account', 'yard'),
  'keep a state of each device': async ({ devices }, round) => {
    for (const index of number(deviceCount)) {
      await devices.saveObservation({
        deviceId: `device-${index}`,
        source: 'ble',
        sessionId: 'session',
        observedAt: round,
        quality: 'reported',
        state: { kind: 'light-strip', power: true, brightness: index },
      })
    }
  },
  'save groups of ten': async ({ garden }) => {
    for (const index of number(groupCount)) {
      const memberIds = number(10).map((member) => `device-${index + member}`)
      const group = { id: `group-${index}`, name: 'Path', areaId: null, homeVisible: true, memberIds }
      await garden.saveLightGroup({ ...yard, ...group })
    }
  },
  'list the groups': ({ garden }) => garden.listLightGroups('account', 'yard'),
}

async function main() {
  console.log('Repositories beside the same statements without them')
  // A speed of 0.7 means that the repositories take 1 / 0.7, or about 1.43 times as long as the
  // bare statements.
  for (const [name, speed] of Object.entries(await measureRepositories())) {
    tellGoal(name, `${speed.toFixed(2)} times as fast`, { goal: 'at least 0.7', isMet: speed >= 0.7 })
  }
  process.exit()
}

async function measureRepositories(): Promise<Record<string, number>> {
  // Recording happens on a database of its own before any clock starts, so its cost stays out of
  // the measured times.
  const statements = await recordStatements()
  const bare = new DatabaseSync(join(mkdtempSync(join(tmpdir(), 'garden-bench-')), 'bare.sqlite'))
  // Foreign keys are enforced per connection and must be switched on here. WAL needs a database in
  // a file, as one in memory can't use it.
  bare.exec('PRAGMA foreign_keys = ON; PRAGMA journal_mode = WAL')
  for (const statement of migrations.flat()) bare.exec(statement)
  const execute = keptStatements(bare)
  // Gives the bare database the devices that `addDevices` writes to the other one. Without them,
  // its queries would have no rows to read.
  execute(statements.preparation)
  const repositories = repositoriesOn(await getLocalDatabase())
  await addDevices(repositories)

  const speeds: Record<string, number> = {}
  for (const [name, operate] of Object.entries(operations)) {
    let bestMs = Number.POSITIVE_INFINITY
    let bestBareMs = Number.POSITIVE_INFINITY
    for (let round = 0; round < rounds; round++) {
      const startedAt = performance.now()
      await operate(repositories, round)
      const changedAt = performance.now()
      // The statements of the same round, since their parameters can depend on it, as `observedAt`
      // does. Both databases thus go through the same changes in step.
      execute(statements.byOperation[name]?.[round] ?? [])
      bestMs = Math.min(bestMs, changedAt - startedAt)
      bestBareMs = Math.min(bestBareMs, performance.now() - changedAt)
    }
    // If the repositories' best round takes 10 ms and the bare one 8 ms, the speed is 0.8.
    speeds[name] = bestBareMs / bestMs
  }
  return speeds
}

async function recordStatements() {
  const database = await openTestDatabase()
  let statements: Statement[] = []
  // Notes a statement before passing it on, so the list keeps the order in which they were
  // started.
  const recorded = (execute: LocalDatabase['execute']): LocalDatabase['execute'] =>
    async function record(sql, params = []) {
      statements.push({ sql, params })
      return execute(sql, params)
    }
  const repositories = repositoriesOn({
    ...database,
    execute: recorded(database.execute),
    // Work in a transaction gets an `execute` of its own, which would go past the recorder unless
    // it were wrapped as well. BEGIN and COMMIT don't come through `execute`, so they are noted by
    // hand; if the work throws, no COMMIT is noted.
    async transaction(work) {
      statements.push({ sql: 'BEGIN IMMEDIATE', params: [] })
      const result = await database.transaction(({ execute }) => work({ execute: recorded(execute) }))
      statements.push({ sql: 'COMMIT', params: [] })
      return result
    },
  })
  // Starts a new list instead of emptying the old one, which the caller keeps.
  const taken = () => {
    const all = statements
    statements = []
    return all
  }
  await addDevices(repositories)
  const preparation = taken()
  const byOperation: Record<string, Statement[][]> = {}
  for (const [name, operate] of Object.entries(operations)) {
    byOperation[name] = []
    for (let round = 0; round < rounds; round++) {
      await operate(repositories, round)
      byOperation[name].push(taken())
    }
  }
  return { preparation, byOperation }
}

function repositoriesOn(database: LocalDatabase): Repositories {
  const provider = async () => database
  return { devices: new LocalDeviceRepository(provider), garden: new LocalGardenRepository(provider) }
}

const addDevices = ({ devices }: Repositories) =>
  devices.syncCloudDevices(number(deviceCount).map(cloudStrip))

const cloudStrip = (index: number) => ({
  ...yard,
  deviceId: `device-${index}`,
  cloudBound: true,
  areaId: null,
  kind: 'light-strip' as const,
  driverId: 'strip-driver',
  model: 'Strip',
  displayName: `Strip ${index}`,
})

function keptStatements(database: DatabaseSync) {
  // Keyed by the SQL text, so each text is prepared once. As the best round counts, the
  // preparation in the first one drops out of the result.
  const kept = new Map<string, { statement: StatementSync; isQuery: boolean }>()
  return (statements: readonly Statement[]) => {
    for (const { sql, params } of statements) {
      let prepared = kept.get(sql)
      if (!prepared) {
        const statement = database.prepare(sql)
        // A statement with result columns, such as a SELECT, has to have its rows fetched by
        // `all`; BEGIN has none and goes to `run`.
        prepared = { statement, isQuery: statement.columns().length > 0 }
        kept.set(sql, prepared)
      }
      if (prepared.isQuery) prepared.statement.all(...params)
      else prepared.statement.run(...params)
    }
  }
}

void main()
