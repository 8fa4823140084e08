// A light strip as the phone meets it: it advertises, takes frames, answers them and tells of its changes.

import {
  ColorFeature,
  ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT,
  ORVO_BLE_FEATURE_BLE_OTA,
  ORVO_BLE_FEATURE_FRAGMENTATION,
  ORVO_BLE_FEATURE_PHONE_MUSIC_INPUT,
  ORVO_BLE_FEATURE_QEL_BODY,
  ORVO_BLE_FEATURE_WIFI_PROVISIONING,
  ORVO_BLE_PROTOCOL_VERSION,
  ORVO_BLE_UUIDS,
  OrvoBleControl,
  OrvoBleFrame,
  OrvoBleFrameFormatError,
  OrvoBleFrameReassembler,
  OrvoBleFrameStreamDecoder,
  OrvoBleOpcode,
  OrvoBleStatus,
  packUint16LE,
  Qel,
  QelSceneCommand,
  readUint16LE,
  splitOrvoBleFrame,
  tlv,
} from '../../light-protocol'
import { encodeQelBody } from '../../light-protocol/qel/body'
import type {
  SimulatedAdvertisement,
  SimulatedCharacteristic,
  SimulatedLink,
  SimulatedPeripheral,
} from '../radio/peripheral'
import { answerRequest, hearMusic } from './light-strip-answers'
import { reportLight } from './light-strip-attributes'
import { findSchedule, invokeCommand } from './light-strip-commands'
import { RGBW_PIXEL_PROFILE } from './light-strip-profiles'
import { answerQelBody } from './light-strip-qel'
import {
  changeLight,
  newStripState,
  type StripDevice,
  type StripHardware,
  type StripLight,
  type StripState,
} from './light-strip-state'

export type SimulatedLightStripOptions = {
  id?: string
  name?: string
  /** Six bytes, the first of them even. */
  mac?: readonly number[]
  /**
   * Laid over the usual hardware field by field; a given `profile` replaces the usual one as a
   * whole.
   */
  hardware?: Partial<StripHardware>
  state?: Partial<StripState>
  /**
   * Milliseconds since the epoch, as from Date.now.
   */
  now?: () => number
}

/** One opcode, or every request. */
type Concerned = number | 'all'
/**
 * For plain requests the payload starts with the status byte, so a change can alter that too.
 */
type ChangeAnswer = (payload: Uint8Array) => Uint8Array

const { service, protocolInfo, rx, tx, deviceInformationService, firmwareRevision } = ORVO_BLE_UUIDS

/** From the last answer to the lost link. */
const restartMs = 200

/**
 * Spread into a new object for each strip, so `resume` can set the firmware version on one without
 * touching the others.
 */
const usualHardware: StripHardware = {
  protocolVersion: ORVO_BLE_PROTOCOL_VERSION,
  firmwareVersion: '1.4.0',
  featureBits:
    ORVO_BLE_FEATURE_FRAGMENTATION |
    ORVO_BLE_FEATURE_QEL_BODY |
    ORVO_BLE_FEATURE_BLE_OTA |
    ORVO_BLE_FEATURE_WIFI_PROVISIONING |
    ORVO_BLE_FEATURE_PHONE_MUSIC_INPUT,
  maxRxFrame: ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT,
  profile: RGBW_PIXEL_PROFILE,
  colorFeatureMap: ColorFeature.hueSaturation | ColorFeature.colorTemperature,
  needsDstOffset: true,
}

/**
 * A write passes through the stream decoder and one of two reassemblers to `#answer`, and answers
 * and events leave through `#send`. The helpers that do the work get `hardware` and `state`
 * through `#device`, so both objects have to be changed in place. The faults act at different
 * points of this path, which decides whether a request still has an effect.
 */
export class SimulatedLightStrip implements SimulatedPeripheral {
  readonly id: string
  readonly hardware: StripHardware
  readonly state: StripState
  /**
   * `rx` and `tx` are named from the strip's side: the phone writes to the first and is notified
   * on the second.
   */
  readonly services: ReadonlyMap<string, readonly SimulatedCharacteristic[]> = new Map([
    [
      service,
      [
        { uuid: protocolInfo, can: ['read'] },
        { uuid: rx, can: ['write', 'write-without-response'] },
        { uuid: tx, can: ['notify'] },
      ],
    ],
    [deviceInformationService, [{ uuid: firmwareRevision, can: ['read'] }]],
  ])

  readonly #name: string
  readonly #mac: readonly number[]
  readonly #device: StripDevice
  readonly #decoder = new OrvoBleFrameStreamDecoder()
  readonly #requests = new OrvoBleFrameReassembler()
  // Music may arrive between the fragments of a request.
  readonly #music = new OrvoBleFrameReassembler()
  #link: SimulatedLink | null = null
  #hasGreeted = false
  /**
   * Longest piece to send, which is the default until a greeting names the phone's own limit.
   */
  #phoneFrameLimit = ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT
  #eventSequence = 0

  #isSilent = false
  #answerDelayMs = 0
  readonly #refusals = new Map<Concerned, number>()
  readonly #lostRequests = new Set<Concerned>()
  readonly #lostAnswers = new Set<Concerned>()
  readonly #changedAnswers = new Map<Concerned, ChangeAnswer>()

  constructor({
    id = 'd4:c1:38:f0:1b:2e',
    name = 'LS-60',
    mac = [0xd4, 0xc1, 0x38, 0xf0, 0x1b, 0x2e],
    hardware = {},
    state = {},
    now = Date.now,
  }: SimulatedLightStripOptions = {}) {
    this.id = id
    this.#name = name
    this.#mac = mac
    this.hardware = { ...usualHardware, ...hardware }
    // A shallow merge: fields left out keep their initial values, while a nested object has to be
    // given complete.
    this.state = { ...newStripState(), ...state }
    this.#device = { hardware: this.hardware, state: this.state, now }
  }

  /** What `resume` goes on from, in another strip, also after it was written as JSON. */
  save() {
    // Hands out the live state, not a copy, so later changes show in it unless it is written as
    // JSON first.
    return { firmwareVersion: this.hardware.firmwareVersion, state: this.state }
  }

  resume({ firmwareVersion, state }: ReturnType<SimulatedLightStrip['save']>): void {
    this.hardware.firmwareVersion = firmwareVersion
    const { clock } = state
    // Assigned into the existing object because `#device` holds the same one. A clock that was
    // never set stays null; otherwise `utc` becomes a Date, whether it came as a Date or as JSON
    // text.
    Object.assign(this.state, state, { clock: clock && { ...clock, utc: new Date(clock.utc) } })
  }

  /** It hears nothing more and says nothing, although its link may stand. */
  goSilent(): void {
    this.#isSilent = true
  }

  /** Refuses without any effect. */
  refuse(status: number, opcode: Concerned = 'all'): void {
    this.#refusals.set(opcode, status)
  }

  /** What it is asked to do never reaches it. */
  loseRequests(opcode: Concerned = 'all'): void {
    this.#lostRequests.add(opcode)
  }

  /** Does what it is asked to, but the answer never arrives. */
  loseAnswers(opcode: Concerned = 'all'): void {
    this.#lostAnswers.add(opcode)
  }

  /** Acts at once and answers late. */
  answerAfter(delayMs: number): void {
    // Events are held back by the same delay, and so is the restart before a firmware update.
    this.#answerDelayMs = delayMs
  }

  /** Lets a faulty strip answer: the change gets the whole payload and gives the one that is sent. */
  changeAnswers(opcode: Concerned, change: ChangeAnswer): void {
    this.#changedAnswers.set(opcode, change)
  }

  /** Ends every fault above. */
  recover(): void {
    // Answers already waiting on a timer keep their old delay, and a lost link stays lost.
    this.#isSilent = false
    this.#answerDelayMs = 0
    this.#refusals.clear()
    this.#lostRequests.clear()
    this.#lostAnswers.clear()
    this.#changedAnswers.clear()
  }

  loseLink(): void {
    this.#link?.drop()
  }

  /** Somebody changes the light by its remote control. */
  useRemote(change: Partial<StripLight>): void {
    this.#reportingChanges(() => changeLight(this.#device, change))
  }

  /** The strip's clock reaches the first time of a schedule. */
  runSchedule(id: number): void {
    // Just the first transition runs, and a schedule without one leaves no record.
    const [transition] = findSchedule(this.#device, id).transitions
    if (!transition) return
    const path = { endpoint: Qel.endpoint, cluster: Qel.scenes, item: QelSceneCommand.recall }
    const scene = tlv.struct([tlv.uint(transition.groupId, 0), tlv.uint(transition.sceneId, 1)])
    // Goes through the same command as a recall from the phone, so it changes the light and
    // reports it in the same way. A value of kind `status` means failure: for a scene that isn't
    // stored, the run gets status 1 and that code.
    const { value } = this.#reportingChanges(() => invokeCommand(this.#device, { path, value: scene }))
    const errorCode = value?.kind === 'status' ? value.value : null
    const run = {
      entryId: id,
      timestampSeconds: Math.floor(this.#device.now() / 1000),
      status: errorCode === null ? 0 : 1,
      errorCode,
    }
    // Newest first and at most eight, so a ninth run pushes out the oldest.
    this.state.lastRuns = [run, ...this.state.lastRuns].slice(0, 8)
  }

  advertise(): SimulatedAdvertisement | null {
    if (this.#isSilent) return null
    return {
      name: this.#name,
      localName: this.#name,
      rssi: -58,
      isConnectable: !this.#link,
      serviceUuids: [service],
      manufacturerData: Uint8Array.of(1, 1, ...this.#mac),
      serviceData: new Map(),
      rawScanRecord: null,
    }
  }

  /**
   * Drops what belonged to the previous connection, so half a frame from one phone can't join with
   * bytes from the next. The light, the event numbering and the chosen faults stay as they were.
   */
  connected(link: SimulatedLink): void {
    this.#link = link
    this.state.isUpdatingFirmware = false
    this.#hasGreeted = false
    this.#phoneFrameLimit = ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT
    this.#decoder.reset()
    this.#requests.reset()
    this.#music.reset()
  }

  disconnected(): void {
    this.#link = null
  }

  async read(_service: string, characteristic: string): Promise<Uint8Array> {
    const { protocolVersion, firmwareVersion, maxRxFrame } = this.hardware
    // Anything other than the firmware revision is answered with the protocol information.
    if (characteristic === firmwareRevision) return new TextEncoder().encode(firmwareVersion)
    const { major, minor } = protocolVersion
    return Uint8Array.of(major, minor, ...packUint16LE(23), ...packUint16LE(maxRxFrame), 0, 0)
  }

  async write(_service: string, _characteristic: string, value: Uint8Array): Promise<void> {
    if (this.#isSilent) return
    // The limit applies to a single write; a longer request has to come as fragments.
    if (value.length > this.hardware.maxRxFrame) throw new Error('light_strip_frame_too_long')
    // One write may complete several frames or none, as the decoder keeps an unfinished rest for
    // the next.
    for (const frame of this.#decoder.push(value)) this.#receive(frame)
  }

  #receive(fragment: OrvoBleFrame): void {
    // Tested before joining, so a lost fragment never reaches a buffer.
    if (this.#lostRequests.has(fragment.opcode) || this.#lostRequests.has('all')) return
    const isMusic = fragment.opcode === OrvoBleOpcode.pushMusicFeatures
    const frame = joinFragment(isMusic ? this.#music : this.#requests, fragment)
    // Type bits of zero mark a request; responses and events sent to the strip are ignored.
    if (!frame || (frame.control & OrvoBleControl.frameTypeMask) !== 0) return
    // Music stays outside the reporting, so it brings neither an answer nor an event.
    if (isMusic) hearMusic(this.#device, frame.payload)
    else this.#reportingChanges(() => this.#answer(frame))
  }

  #answer({ control, sequence, opcode, payload }: OrvoBleFrame): void {
    const refusal = this.#refusalFor(opcode)
    const answer =
      opcode === OrvoBleOpcode.qelBody
        ? answerQelBody(this.#device, payload, refusal)
        : answerRequest(this.#device, opcode, payload, refusal)
    // Done before sending, so the answer to the greeting is already split to the limit the phone
    // just named.
    if (opcode === OrvoBleOpcode.hello && answer?.[0] === OrvoBleStatus.ok) this.#greet(payload)
    if (opcode === OrvoBleOpcode.enterBleOta && this.state.isUpdatingFirmware) this.#leaveForUpdate()

    const isLost = this.#lostAnswers.has(opcode) || this.#lostAnswers.has('all')
    // The work is finished by now, so a lost or unwanted answer doesn't undo it.
    if (!answer || isLost || (control & OrvoBleControl.requestAck) === 0) return
    // A change for this opcode wins over one for all.
    const change = this.#changedAnswers.get(opcode) ?? this.#changedAnswers.get('all')
    this.#send(OrvoBleControl.responseComplete, sequence, opcode, change?.(answer) ?? answer)
  }

  #refusalFor(opcode: number): number | null {
    // Comes ahead of the chosen refusals, so an ungreeted strip reports its state and not, say,
    // that it is busy.
    if (!this.#hasGreeted && opcode !== OrvoBleOpcode.hello) return OrvoBleStatus.invalidState
    return this.#refusals.get(opcode) ?? this.#refusals.get('all') ?? null
  }

  #greet(payload: Uint8Array): void {
    this.#hasGreeted = true
    this.#phoneFrameLimit = readUint16LE(payload, 2)
  }

  /** The answer still goes out before the strip restarts. */
  #leaveForUpdate(): void {
    // Kept from now, so the timer drops the link that asked for the update even if another has
    // replaced it.
    const link = this.#link
    // With no delay this is 200 ms; with answers 500 ms late it is 700, still after the answer.
    setTimeout(() => link?.drop(), this.#answerDelayMs + restartMs)
  }

  /** Sends an event after work that changed the light. */
  #reportingChanges<Result>(work: () => Result): Result {
    // Comparing the revision before and after gives one event however many changes the work made.
    // The event follows the answer, which is sent during the work.
    const revision = this.state.stateRevision
    const result = work()
    if (this.state.stateRevision !== revision) {
      const entries = reportLight(this.#device)
      const payload = encodeQelBody({ opcode: Qel.reportData, messageId: 0, entries })
      this.#send(OrvoBleControl.eventComplete, this.#eventSequence, OrvoBleOpcode.qelBody, payload)
      // Runs from 0 to 255 and starts over, independently of the phone's sequence numbers.
      this.#eventSequence = (this.#eventSequence + 1) % 256
    }
    return result
  }

  #send(control: number, sequence: number, opcode: number, payload: Uint8Array): void {
    const link = this.#link
    const frame = new OrvoBleFrame({ control, sequence, opcode, payload })
    // Split right away, so a later change of the limit doesn't affect a delayed frame.
    const pieces = splitOrvoBleFrame(frame, this.#phoneFrameLimit)
    const notify = () => {
      // Checked when the time comes, so a strip that has gone silent also swallows answers that
      // were waiting.
      if (this.#isSilent) return
      for (const piece of pieces) link?.notify(service, tx, piece)
    }
    if (this.#answerDelayMs > 0) setTimeout(notify, this.#answerDelayMs)
    else notify()
  }
}

/** The logical frame, or null while fragments are missing or don't fit. */
function joinFragment(reassembler: OrvoBleFrameReassembler, fragment: OrvoBleFrame): OrvoBleFrame | null {
  try {
    return reassembler.add(fragment)
  } catch (error) {
    // Fragments that don't fit count as an incomplete frame, which leaves the request unanswered;
    // other errors are passed on.
    if (error instanceof OrvoBleFrameFormatError) return null
    throw error
  }
}
