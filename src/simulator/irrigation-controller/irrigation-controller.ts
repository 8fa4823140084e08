// An irrigation controller as the phone meets it: it advertises, takes frames in short pieces, answers them and
// tells of what happens at its valves.

import { DEVICE_CAPABILITIES, type TidroModel } from '../../irrigation/model/controller-model'
import {
  commandTypeOf,
  type DecodedFrame,
  encodeFrame,
  encodeRecords,
  FrameStreamDecoder,
  fieldOf,
  isSameField,
  KLV,
  type KlvField,
  type KlvIdentity,
  messageIdOf,
  PROGRAM_KLV,
  parseFrame,
  parseRequestHeaders,
  SETTINGS_KLV,
  splitForBle,
} from '../../irrigation/protocol'
import { TIDRO_BLE_UUIDS } from '../../irrigation/session/gatt-profile'
import type {
  SimulatedAdvertisement,
  SimulatedCharacteristic,
  SimulatedLink,
  SimulatedPeripheral,
} from '../radio/peripheral'
import { type AddressPlace, advertiseController } from './irrigation-controller-advertisement'
import {
  type ControllerState,
  ControllerWorks,
  resultCodes,
  type SavedControllerState,
} from './irrigation-controller-works'

export type SimulatedIrrigationControllerOptions = {
  id?: string
  model?: TidroModel
  firmwareVersion?: string
  /** Six bytes, the first of them even. */
  mac?: readonly number[]
  addressPlace?: AddressPlace
  advertisesService?: boolean
  /** Some controllers don't tell their firmware once they are connected. */
  hasFirmwareCharacteristic?: boolean
  /** The bytes in one notification. */
  notificationLength?: number
  state?: Partial<ControllerState>
}

export type ControllerCommand =
  | `${'read' | 'write'} ${'settings' | 'valves' | 'program' | 'records' | 'pin'}`
  | 'write clock'
  | 'read program day'

export type ControllerFault =
  /** Refuses without any effect. */
  | { refuseWith: number }
  /** Answers a question with other values than it has. */
  | { answer: (fields: KlvField[]) => KlvField[] }
  /** Neither does it nor answers. */
  | 'ignore'
  /** Does it, but the answer never arrives. */
  | 'lose-answer'
  | 'lose-link-before-effect'
  | 'lose-link-after-effect'

const { commandService, notifyCharacteristic, writeCharacteristic } = TIDRO_BLE_UUIDS
const { deviceInfoService, firmwareCharacteristic } = TIDRO_BLE_UUIDS
const longestChunk = 20

export class SimulatedIrrigationController implements SimulatedPeripheral {
  readonly id: string
  readonly services: ReadonlyMap<string, readonly SimulatedCharacteristic[]>
  /** What goes wrong with each kind of command, for as long as it stands here. */
  readonly faults = new Map<ControllerCommand, ControllerFault>()
  readonly #options: Required<Omit<SimulatedIrrigationControllerOptions, 'id' | 'state'>>
  readonly #works: ControllerWorks
  readonly #decoder = new FrameStreamDecoder()
  #link: SimulatedLink | null = null
  #isSilent = false

  constructor({
    id = 'a4:c1:38:0f:42:40',
    state = {},
    ...options
  }: SimulatedIrrigationControllerOptions = {}) {
    this.id = id
    this.#options = {
      model: 'RQ164TN',
      firmwareVersion: '01.02',
      mac: [0xa4, 0xc1, 0x38, 0x0f, 0x42, 0x40],
      addressPlace: 'manufacturer-data',
      advertisesService: true,
      hasFirmwareCharacteristic: true,
      notificationLength: 20,
      ...options,
    }
    this.services = new Map([
      [
        commandService,
        [
          { uuid: notifyCharacteristic, can: ['notify'] },
          { uuid: writeCharacteristic, can: ['write'] },
        ],
      ],
      [
        deviceInfoService,
        this.#options.hasFirmwareCharacteristic ? [{ uuid: firmwareCharacteristic, can: ['read'] }] : [],
      ],
    ])
    const model = DEVICE_CAPABILITIES[this.#options.model]
    this.#works = new ControllerWorks(model, state, (record) => {
      const records = record ? [fieldOf(KLV.records, encodeRecords([record], model.channelCount))] : []
      this.report(...this.#works.runtimeFields(), ...records)
    })
  }

  get state(): ControllerState {
    // Whoever takes it may set the clock or change the program.
    queueMicrotask(() => this.#works.follow())
    return this.#works.state
  }

  /** What `resume` goes on from, in another controller. */
  save(): SavedControllerState {
    return this.#works.save()
  }

  resume(saved: SavedControllerState): void {
    this.#works.resume(saved)
  }

  get openSiteMask(): number {
    return this.#works.openSiteMask
  }

  /** It hears nothing more and says nothing, although its link may stand. */
  goSilent(): void {
    this.#isSilent = true
  }

  recover(): void {
    this.#isSilent = false
    this.faults.clear()
  }

  loseLink(): void {
    this.#link?.drop()
  }

  /** Somebody opens or closes a valve at the controller itself. */
  useKeypad(siteNumber: number, isOpen: boolean): void {
    if (isOpen) this.#works.openSite(siteNumber, 'key-manual')
    else this.#works.closeSite(siteNumber)
    this.report(...this.#works.runtimeFields())
  }

  /** 1 for a low battery, 2 for a critical one. */
  alertBattery(code: number): void {
    this.report(fieldOf(KLV.alert, Uint8Array.of(code)))
  }

  /** Tells the phone something that it didn't ask for. */
  report(...fields: KlvField[]): void {
    this.#send(encodeFrame('report', 0, fields))
  }

  advertise(): SimulatedAdvertisement | null {
    if (this.#isSilent) return null
    const { model, firmwareVersion, mac, addressPlace, advertisesService } = this.#options
    return {
      ...advertiseController({
        name: firmwareVersion ? `${model}-${firmwareVersion}` : model,
        mac,
        addressPlace,
        commandService: advertisesService ? commandService : null,
      }),
      isConnectable: !this.#link,
    }
  }

  connected(link: SimulatedLink): void {
    this.#link = link
    this.#decoder.reset()
  }

  disconnected(): void {
    this.#link = null
  }

  async read(): Promise<Uint8Array> {
    return new TextEncoder().encode(`${this.#options.firmwareVersion}\0`)
  }

  async write(_service: string, _characteristic: string, value: Uint8Array): Promise<void> {
    if (this.#isSilent) return
    if (value.length > longestChunk) throw new Error('irrigation_controller_chunk_too_long')
    for (const frame of this.#decoder.push(value)) this.#receive(frame)
  }

  #receive(frame: Uint8Array): void {
    const type = commandTypeOf(frame)
    if (!type) return
    const command = type === 'write' ? parseFrame(frame) : null
    const concerned = command?.fields ?? parseRequestHeaders(frame)
    const fault = this.faults.get(`${command ? 'write' : 'read'} ${topicOf(concerned)}` as ControllerCommand)
    if (fault === 'ignore') return
    if (fault === 'lose-link-before-effect') {
      this.loseLink()
      return
    }
    const answer = this.#answer(command, concerned, fault)
    if (fault === 'lose-link-after-effect') this.loseLink()
    if (fault !== 'lose-answer') this.#send(encodeFrame(type, messageIdOf(frame) ?? 0, answer))
  }

  #answer(command: DecodedFrame | null, concerned: readonly KlvIdentity[], fault?: ControllerFault) {
    if (typeof fault === 'object' && 'refuseWith' in fault) return [fieldOf(KLV.result, fault.refuseWith)]
    if (command) return [fieldOf(KLV.result, this.#works.write(command))]
    const fields = this.#works.read(concerned)
    if (fields.length === 0) return [fieldOf(KLV.result, resultCodes.notUnderstood)]
    return typeof fault === 'object' ? fault.answer(fields) : fields
  }

  #send(frame: Uint8Array): void {
    if (this.#isSilent) return
    for (const piece of splitForBle(frame, this.#options.notificationLength)) {
      this.#link?.notify(commandService, notifyCharacteristic, piece)
    }
  }
}

const { deviceTimeSeconds, timezoneOffsetSeconds, ...otherSettings } = SETTINGS_KLV

const topics: readonly (readonly [string, readonly KlvIdentity[]])[] = [
  ['clock', [deviceTimeSeconds, timezoneOffsetSeconds]],
  ['settings', Object.values(otherSettings)],
  ['program', Object.values(PROGRAM_KLV)],
  ['program day', [KLV.programTakenOnDay]],
  ['records', [KLV.records]],
  ['pin', [KLV.password]],
]

/** The first field tells what a command is about. */
function topicOf([first]: readonly KlvIdentity[]) {
  const topic = topics.find(([, fields]) => first && fields.some((field) => isSameField(field, first)))
  return topic?.[0] ?? 'valves'
}
