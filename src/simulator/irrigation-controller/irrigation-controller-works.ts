// What an irrigation controller keeps and does: its settings, its program, its valves and what they have watered.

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

export type ControllerState = {
  pin: string | null
  settings: TidroSettings
  /** The one that it runs. */
  program: TidroProgram | null
  records: ReportedRecord[]
  /** The sites that are watering, by number. */
  runs: Map<number, ValveRun>
  batteryDecivolts: number
  soilMoistureLevel: number
  isRainSensorWet: boolean
}

type ValveRun = {
  startedAt: number
  totalSeconds: number
  mode: TidroRunMode['mode']
  timer: ReturnType<typeof setTimeout>
}

/** Plain data, with the runs that are under way. */
export type SavedControllerState = Omit<ControllerState, 'runs'> & {
  runs: (Omit<ValveRun, 'timer'> & { siteNumber: number })[]
}

export const resultCodes = { done: 0, notUnderstood: 1, notPossible: 2 }

const endedByItself = 0
const endedByHand = 1

export class ControllerWorks {
  readonly model: TidroModelCapabilities
  readonly state: ControllerState
  /** Called with the new record when a run has ended. */
  readonly #onRunEnded: (record: ReportedRecord) => void

  constructor(
    model: TidroModelCapabilities,
    state: Partial<ControllerState>,
    onRunEnded: (record: ReportedRecord) => void,
  ) {
    this.model = model
    this.state = {
      pin: null,
      settings: createDefaultSettingsSnapshot(model.channelCount),
      program: null,
      records: [],
      runs: new Map(),
      batteryDecivolts: 85,
      soilMoistureLevel: 40,
      isRainSensorWet: false,
      ...state,
    }
    this.#onRunEnded = onRunEnded
  }

  /** The values that were asked for, as far as the model has them. */
  read(wanted: readonly KlvIdentity[]): KlvField[] {
    return this.#allFields().filter((field) => includes(wanted, field))
  }

  /** Gives the result code. */
  write(command: DecodedFrame): number {
    const { fields } = command
    const { state, model } = this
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
      state.program = program
      return resultCodes.done
    }
    if (!fields.every((field) => includes(settingsFieldsOf(model), field))) return resultCodes.notUnderstood
    Object.assign(state.settings, parseSettingsResponsePatch(command, model.channelCount))
    return resultCodes.done
  }

  openSite(siteNumber: number, mode: TidroRunMode['mode']) {
    const totalSeconds = this.state.settings.manualDurationsSeconds[siteNumber - 1] ?? 0
    this.#endRun(siteNumber, endedByHand)
    this.#run(siteNumber, { startedAt: Date.now(), totalSeconds, mode })
  }

  save(): SavedControllerState {
    const runs = [...this.state.runs].map(([siteNumber, { startedAt, totalSeconds, mode }]) => ({
      ...{ siteNumber, startedAt, totalSeconds, mode },
    }))
    return { ...this.state, runs }
  }

  /** As if it had gone on all the time. */
  resume({ runs, ...state }: SavedControllerState) {
    Object.assign(this.state, state)
    for (const { siteNumber, ...run } of runs) this.#run(siteNumber, run)
  }

  #run(siteNumber: number, run: Omit<ValveRun, 'timer'>) {
    const remainingMs = run.startedAt + run.totalSeconds * 1000 - Date.now()
    const timer = setTimeout(() => this.#endRun(siteNumber, endedByItself), Math.max(0, remainingMs))
    this.state.runs.set(siteNumber, { ...run, timer })
  }

  closeSite(siteNumber: number) {
    this.#endRun(siteNumber, endedByHand)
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
    const { program, settings } = this.state
    if (!this.model.supportsProgramReadback) return []
    if (program) return encodeProgram(program, settings.site1Mode === 2)
    return [{ ...PROGRAM_KLV.slot, value: new Uint8Array() }]
  }

  #switchSite([siteNumber = 0, isOn]: readonly number[]): number {
    const { settings } = this.state
    if (siteNumber < 1 || siteNumber > this.model.channelCount) return resultCodes.notUnderstood
    if (!isOn) this.closeSite(siteNumber)
    else if (hasSite(settings.disabledSiteMask, siteNumber)) return resultCodes.notPossible
    else this.openSite(siteNumber, 'app-manual')
    return resultCodes.done
  }

  #endRun(siteNumber: number, resultCode: number) {
    const run = this.state.runs.get(siteNumber)
    if (!run) return
    clearTimeout(run.timer)
    this.state.runs.delete(siteNumber)
    const modes = [...runModes(this.model.channelCount)]
    const record = {
      siteNumber,
      mode: modes.find(([, { mode }]) => mode === run.mode)?.[0] ?? 0,
      resultCode,
      startedAtSeconds: Math.floor(run.startedAt / 1000),
      durationSeconds: Math.min(run.totalSeconds, secondsSince(run.startedAt)),
    }
    this.state.records.push(record)
    this.#onRunEnded(record)
  }
}

const includes = (fields: readonly KlvIdentity[], wanted: KlvIdentity) =>
  fields.some((field) => isSameField(field, wanted))

const secondsSince = (moment: number) => Math.floor((Date.now() - moment) / 1000)
