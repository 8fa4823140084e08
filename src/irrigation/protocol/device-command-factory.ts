import type { TidroModelCapabilities } from '../model/controller-model'
import type { TidroProgram } from '../model/programs/program'
import type { TidroSettingsChanges } from '../model/settings'
import { encodeFrame, encodeRequest } from './frame'
import { fieldOf, fieldsOf, KLV, type KlvField, type KlvIdentity, PROGRAM_KLV, SETTINGS_KLV } from './klv'
import { encodeProgram } from './program'
import { runtimeFieldsOf } from './runtime'
import { settingsFieldsOf } from './settings'

/** Builds the frames for one connection. Every frame gets the next message id. */
export class DeviceCommandFactory {
  readonly #model: TidroModelCapabilities
  #lastMessageId = 0

  constructor(model: TidroModelCapabilities) {
    this.#model = model
  }

  requestSettings(): Uint8Array {
    return this.#request(settingsFieldsOf(this.#model))
  }

  requestRuntime(): Uint8Array {
    return this.#request(runtimeFieldsOf(this.#model))
  }

  /** A controller runs one program: the one written last. */
  requestProgram(): Uint8Array {
    return this.#request(Object.values(PROGRAM_KLV))
  }

  /** By itself: some firmware refuses a request with a field that it doesn't know. */
  requestProgramDay(): Uint8Array {
    return this.#request([KLV.programTakenOnDay])
  }

  requestRecords(): Uint8Array {
    return this.#request([KLV.records])
  }

  requestPassword(): Uint8Array {
    return this.#request([KLV.password])
  }

  saveSettings(changes: TidroSettingsChanges): Uint8Array {
    const fields = fieldsOf(SETTINGS_KLV, changes)
    if (fields.length === 0) throw new Error('no_settings_to_save')
    return this.#write(fields)
  }

  /** An opened valve runs for the manual duration that the controller has stored for it. */
  siteOnOff(zone: number, isOn: boolean): Uint8Array {
    return this.#write([fieldOf(KLV.siteOnOff, [zone, isOn ? 1 : 0])])
  }

  downloadProgram(program: TidroProgram, site1IsMaster: boolean): Uint8Array {
    const sites = Object.keys(program.siteDurationsSeconds)
    const unknownSite = sites.find((site) => Number(site) > this.#model.channelCount)
    if (unknownSite) throw new RangeError(`invalid_program_site:${unknownSite}`)
    return this.#write(encodeProgram(program, site1IsMaster))
  }

  deleteRecords(): Uint8Array {
    return this.#write([fieldOf(KLV.records, new Uint8Array())])
  }

  setPassword(pin: string): Uint8Array {
    return this.#write([fieldOf(KLV.password, pin)])
  }

  /** The offset is that from UTC, east positive. */
  syncClock(epochSeconds: number, offsetSeconds: number): Uint8Array {
    const clock = { deviceTimeSeconds: epochSeconds, timezoneOffsetSeconds: offsetSeconds }
    return this.#write(fieldsOf(SETTINGS_KLV, clock))
  }

  #request(identities: readonly KlvIdentity[]) {
    return encodeRequest(this.#nextMessageId(), identities)
  }

  #write(fields: readonly KlvField[]) {
    return encodeFrame('write', this.#nextMessageId(), fields)
  }

  /** 1 to 255, then 1 again. */
  #nextMessageId() {
    this.#lastMessageId = (this.#lastMessageId % 255) + 1
    return this.#lastMessageId
  }
}
