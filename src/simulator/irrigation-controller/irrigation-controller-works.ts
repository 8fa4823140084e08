// What an irrigation controller keeps and does: its settings, its program, its valves and what they have watered. It
// starts the program's runs by its own clock, with or without a phone.

import type { TidroModelCapabilities } from '../../irrigation/model/controller-model'
import type { TidroProgram } from '../../irrigation/model/programs/program'
import { createDefaultSettingsSnapshot, type TidroSettings } from '../../irrigation/model/settings'
import { hasSite } from '../../irrigation/model/site-mask'
import { runModes, type TidroRunMode } from '../../irrigation/model/watering-record'
import {
  type DecodedFrame,
  encodeProgram,
  encodeRecords,
  encodeRuntime,
  fieldOf,
  fieldsOf,
  getKlvValues,
  isSameField,
  KLV,
  type KlvField,
  type KlvIdentity,
  PROGRAM_KLV,
  parseProgramResponse,
  parseSettingsResponsePatch,
  type ReportedRecord,
  readField,
  runtimeFieldsOf,
  SETTINGS_KLV,
  settingsFieldsOf,
} from '../../irrigation/protocol'
import { secondsSince, uptime, wallSeconds, withRunningClock } from './irrigation-controller-clock'
import { type PlannedRun, runsBetween, secondsOfDay } from './irrigation-controller-program'

export type ControllerState = {
  /**
   * Null means that no PIN is set: an empty one that is written becomes null, and null is read out
   * as an empty value.
   */
  pin: string | null
  /** Its clock goes on: `deviceTimeSeconds` is the time that it has now. */
  settings: TidroSettings
  /** The one that it runs. */
  program: TidroProgram | null
  /** Counted from 1970 by its own clock. */
  programTakenOnDay: number
  records: ReportedRecord[]
  /** The sites that are watering, by number. */
  runs: Map<number, ValveRun>
  batteryDecivolts: number
  soilMoistureLevel: number
  /**
   * Counts only while the settings enable the wired sensor, and only when a planned run is due: a
   * run under way goes on.
   */
  isRainSensorWet: boolean
}

/**
 * Length is measured by uptime, so setting the clock during a run neither shortens nor stretches
 * it. The clock time is for the record.
 */
type ValveRun = {
  /** By the controller's clock. */
  startedAtSeconds: number
  /** By its uptime. */
  startedAt: number
  totalSeconds: number
  mode: TidroRunMode['mode']
  timer: ReturnType<typeof setTimeout>
}

/** Plain data, with the runs that are under way. */
export type SavedControllerState = Omit<ControllerState, 'runs'> & {
  /** Epoch milliseconds. */
  savedAt: number
  /**
   * A timer isn't plain data and `startedAt` is a point on a running uptime, so the milliseconds
   * already watered stand in for both.
   */
  runs: (Omit<ValveRun, 'timer' | 'startedAt'> & { siteNumber: number; elapsedMs: number })[]
}

export const resultCodes = { done: 0, notUnderstood: 1, notPossible: 2 }

/** What becomes of a run, as its record tells it. */
const runResults = { completed: 0, stoppedByHand: 1, paused: 3, siteDisabled: 4, rain: 5, conflict: 7 }

/**
 * Planned runs begin only in `follow()`, manual ones in `openSite()`. Both end in `#endRun()`,
 * which removes the run, keeps its record and passes that on as news.
 */
export class ControllerWorks {
  readonly model: TidroModelCapabilities
  readonly state: ControllerState
  /** Called when a run has begun by itself, and with its record when one has ended. */
  readonly #onNews: (record: ReportedRecord | null) => void
  /** Until when the program has been followed, by both clocks. */
  #followed: { wall: number; uptime: number }
  #nextLook: ReturnType<typeof setTimeout> | undefined

  constructor(
    model: TidroModelCapabilities,
    state: Partial<ControllerState>,
    onNews: (record: ReportedRecord | null) => void,
  ) {
    this.model = model
    // `settings` comes after the spread of `state`; the other way round, given settings would
    // replace the object whose clock runs.
    this.state = {
      pin: null,
      program: null,
      programTakenOnDay: 0,
      records: [],
      runs: new Map(),
      batteryDecivolts: 85,
      soilMoistureLevel: 40,
      isRainSensorWet: false,
      ...state,
      settings: withRunningClock(state.settings ?? createDefaultSettingsSnapshot(model.channelCount)),
    }
    this.#onNews = onNews
    // Following begins at this moment, so earlier starts aren't made up for. No timer is set yet:
    // the first call of `follow()` does that.
    this.#followed = { wall: wallSeconds(this.state.settings), uptime: uptime() }
  }

  /** The values that were asked for, as far as the model has them. */
  read(wanted: readonly KlvIdentity[]): KlvField[] {
    return this.#allFields().filter((field) => includes(wanted, field))
  }

  /** Gives the result code. */
  write(command: DecodedFrame): number {
    const { fields } = command
    const { state, model } = this
    // The first kind of field that is found decides what the command does, in the order of these
    // checks, and the rest of the command is passed over.
    const site = readField(command, KLV.siteOnOff)
    if (site) return this.#switchSite(site)
    if (getKlvValues(command, KLV.records).length > 0) {
      state.records = []
      return resultCodes.done
    }
    const pin = readField(command, KLV.password)
    if (pin !== null) {
      state.pin = pin || null
      return resultCodes.done
    }
    const program = parseProgramResponse(command, model.channelCount)
    if (program) {
      // A new program begins now: its earlier starts of the day aren't made up for.
      this.follow()
      // The call before this began what the old program still owed and moved the mark to now. The
      // call after it plans anew; without that, the timer would still wait for the old program's
      // next start.
      state.program = program
      state.programTakenOnDay = Math.floor(wallSeconds(state.settings) / secondsOfDay)
      this.follow()
      return resultCodes.done
    }
    // One field that isn't a setting of this model refuses the whole command, before anything is
    // stored.
    if (!fields.every((field) => includes(settingsFieldsOf(model), field))) return resultCodes.notUnderstood
    Object.assign(state.settings, parseSettingsResponsePatch(command, model.channelCount))
    this.follow()
    return resultCodes.done
  }

  /** Begins what is due. Whoever may have changed the clock, the pause or the program calls it too. */
  follow() {
    const { program, programTakenOnDay: takenOn, settings } = this.state
    // The runs end early, with the seconds that they had so far. A Map allows its entries to be
    // deleted while its keys are walked through.
    if (settings.standby) for (const site of this.state.runs.keys()) this.#endRun(site, runResults.paused)

    const { wall: lastWall, uptime: lastUptime } = this.#followed
    const wall = wallSeconds(settings)
    // The mark moves before any run begins, so a listener that calls `follow()` again can't begin
    // the same runs twice.
    this.#followed = { wall, uptime: uptime() }
    clearTimeout(this.#nextLook)
    if (!program) return
    const plan = { program, takenOn, settings, model: this.model }
    // A clock that was set passes over what lies between.
    const hasRunOn = Math.abs(wall - lastWall - secondsSince(lastUptime)) <= 1
    // If the mark was at 1,000 s and 60 s of uptime have gone by, a clock at 1,059 to 1,061 has
    // run on, and what was due in between begins. A clock at 4,660 was set, and those starts are
    // dropped.
    if (hasRunOn) for (const run of runsBetween(plan, lastWall, wall)) this.#beginPlanned(run)

    // Relies on the runs coming in the order of their starts. At noon, with the next start at
    // 06:00, the wait is 64,800 s. With nothing due within a day it looks again after a day, which
    // also stays well below the longest delay that `setTimeout` takes.
    const [next] = runsBetween(plan, wall, wall + secondsOfDay)
    const pauseSeconds = next ? next.startsAt - wall : secondsOfDay
    this.#nextLook = setTimeout(() => this.follow(), pauseSeconds * 1000)
  }

  #beginPlanned({ siteNumber, totalSeconds }: PlannedRun) {
    const obstacle = this.#obstacleTo(siteNumber)
    if (obstacle === null) {
      this.#begin(siteNumber, totalSeconds, 'timer')
      this.#onNews(null)
    } else {
      // A run that is held back still leaves a record, with 0 seconds and the obstacle as its
      // result.
      const startedAtSeconds = this.state.settings.deviceTimeSeconds
      this.#keepRecord({ siteNumber, startedAtSeconds, mode: 'timer', durationSeconds: 0 }, obstacle)
    }
  }

  /**
   * The order decides which reason is recorded when several hold: a paused controller reports the
   * pause, even for a disabled site in the rain.
   */
  #obstacleTo(siteNumber: number): number | null {
    const { settings, isRainSensorWet, runs } = this.state
    if (settings.standby) return runResults.paused
    if (hasSite(settings.disabledSiteMask, siteNumber)) return runResults.siteDisabled
    if (settings.wiredRainSensorEnabled && isRainSensorWet) return runResults.rain
    return runs.has(siteNumber) ? runResults.conflict : null
  }

  /**
   * A run already under way at the site ends first and gets its own record, so its timer can't cut
   * the new run short. A site without a manual duration gets 0 seconds and closes at once. Pause
   * and disabled sites are checked in `#switchSite()`, not here.
   */
  openSite(siteNumber: number, mode: TidroRunMode['mode']) {
    const totalSeconds = this.state.settings.manualDurationsSeconds[siteNumber - 1] ?? 0
    this.#endRun(siteNumber, runResults.stoppedByHand)
    this.#begin(siteNumber, totalSeconds, mode)
  }

  save(): SavedControllerState {
    const runs = [...this.state.runs].map(([siteNumber, { timer: _, startedAt, ...run }]) => ({
      ...run,
      siteNumber,
      elapsedMs: uptime() - startedAt,
    }))
    // Spreading the settings reads the clock once, so the copy holds the time of saving. The
    // program and the records are still the same objects as in the live state.
    return { ...this.state, settings: { ...this.state.settings }, savedAt: Date.now(), runs }
  }

  /** As if it had gone on all the time. */
  resume({ runs, savedAt, settings, ...state }: SavedControllerState) {
    const awayMs = Date.now() - savedAt
    Object.assign(this.state, state)
    // Assigned into the existing object, which has the running clock; the time away is then added
    // to it.
    Object.assign(this.state.settings, settings)
    this.state.settings.deviceTimeSeconds += Math.round(awayMs / 1000)
    for (const { siteNumber, elapsedMs, ...run } of runs) {
      // A run of 600 s saved after 100 s and resumed 200 s later counts as 300 s old and has 300 s
      // left.
      this.#run(siteNumber, { ...run, startedAt: uptime() - elapsedMs - awayMs })
    }
    this.follow()
  }

  #begin(siteNumber: number, totalSeconds: number, mode: ValveRun['mode']) {
    const startedAtSeconds = this.state.settings.deviceTimeSeconds
    this.#run(siteNumber, { startedAtSeconds, startedAt: uptime(), totalSeconds, mode })
  }

  #run(siteNumber: number, run: Omit<ValveRun, 'timer'>) {
    const remainingMs = run.startedAt + run.totalSeconds * 1000 - uptime()
    // A run whose time ran out while it was away has less than nothing left, so it ends as soon as
    // timers fire.
    const timer = setTimeout(() => this.#endRun(siteNumber, runResults.completed), Math.max(0, remainingMs))
    this.state.runs.set(siteNumber, { ...run, timer })
  }

  closeSite(siteNumber: number) {
    this.#endRun(siteNumber, runResults.stoppedByHand)
  }

  /** What is watering now, and for how long. */
  runtimeFields(): KlvField[] {
    const { batteryDecivolts, soilMoistureLevel, isRainSensorWet, runs } = this.state
    const sites = Array.from({ length: this.model.channelCount }, (_, index) => runs.get(index + 1))
    return encodeRuntime({
      batteryDecivolts,
      soilMoistureLevel,
      wiredRainWet: isRainSensorWet,
      openSiteMask: this.openSiteMask,
      remainingSeconds: sites.map((run) => (run ? run.totalSeconds - secondsSince(run.startedAt) : 0)),
      totalSeconds: sites.map((run) => run?.totalSeconds ?? 0),
    }).filter((field) => includes(runtimeFieldsOf(this.model), field))
  }

  /** A master valve is open while any other site waters. */
  get openSiteMask() {
    const sites = new Set(this.state.runs.keys())
    if (this.state.settings.site1Mode === 2 && sites.size > 0) sites.add(1)
    // Sites 2 and 3 give 2 + 4 = 6, or 7 with a master valve at site 1. The Set keeps site 1 from
    // being added twice.
    return [...sites].reduce((mask, site) => mask + 2 ** (site - 1), 0)
  }

  #allFields(): KlvField[] {
    const { model, state } = this
    return [
      ...fieldsOf(SETTINGS_KLV, state.settings).filter((field) => includes(settingsFieldsOf(model), field)),
      ...this.runtimeFields(),
      ...this.#programFields(),
      fieldOf(KLV.records, encodeRecords(state.records, model.channelCount)),
      fieldOf(KLV.password, state.pin ?? ''),
    ]
  }

  #programFields(): KlvField[] {
    const { program, programTakenOnDay, settings } = this.state
    if (!this.model.supportsProgramReadback) return []
    if (program) {
      return [
        ...encodeProgram(program, settings.site1Mode === 2),
        fieldOf(KLV.programTakenOnDay, programTakenOnDay),
      ]
    }
    // An empty slot says that there is no program, whereas a model that can't read programs back
    // gives no field at all.
    return [{ ...PROGRAM_KLV.slot, value: new Uint8Array() }]
  }

  /**
   * An empty value leaves site 0, which is out of range. Closing is allowed even during a pause.
   */
  #switchSite([siteNumber = 0, isOn]: readonly number[]): number {
    const { settings } = this.state
    if (siteNumber < 1 || siteNumber > this.model.channelCount) return resultCodes.notUnderstood
    if (!isOn) this.closeSite(siteNumber)
    else if (settings.standby || hasSite(settings.disabledSiteMask, siteNumber))
      return resultCodes.notPossible
    else this.openSite(siteNumber, 'app-manual')
    return resultCodes.done
  }

  #endRun(siteNumber: number, resultCode: number) {
    const run = this.state.runs.get(siteNumber)
    // Closing a site that isn't watering leaves no record.
    if (!run) return
    clearTimeout(run.timer)
    // Removed before the record goes out, because the listener may read the runs and should find
    // this valve closed.
    this.state.runs.delete(siteNumber)
    const { startedAtSeconds, mode, totalSeconds, startedAt } = run
    // Capped, since a timer may fire late or a resumed run may be long overdue.
    const durationSeconds = Math.min(totalSeconds, secondsSince(startedAt))
    this.#keepRecord({ siteNumber, startedAtSeconds, mode, durationSeconds }, resultCode)
  }

  #keepRecord(
    { mode, ...run }: Omit<ReportedRecord, 'mode' | 'resultCode'> & Pick<ValveRun, 'mode'>,
    resultCode: number,
  ) {
    const modes = [...runModes(this.model.channelCount)]
    // Looks up the code by its mode, and falls back to 0 if the model knows no such mode.
    const modeCode = modes.find(([, known]) => known.mode === mode)?.[0] ?? 0
    const record = { ...run, mode: modeCode, resultCode }
    this.state.records.push(record)
    this.#onNews(record)
  }
}

const includes = (fields: readonly KlvIdentity[], wanted: KlvIdentity) =>
  fields.some((field) => isSameField(field, wanted))
