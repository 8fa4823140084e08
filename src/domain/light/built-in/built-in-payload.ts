// The app doesn't use this yet.

// Reads the settings of a built-in effect from the strip's own form: hexadecimal text of tagged elements.

import { isWholeNumber } from '../../plain-values'
import type { DeviceBuiltInParameters } from '../color-show/fingerprints'
import { maxHueCode } from '../level-units'
import { type LightStripDeviceColor, maxChromaticity, maxMireds } from '../strip-color'
import {
  type LightStripBuiltInEffect,
  lightStripBuiltInEffects,
  lightStripDirections,
  stripAbiDirections,
} from './built-in-effects'
import type { DoodleRole } from './built-in-parameters'
import { hexToBytes, TlvReader, tlv } from './tlv-reader'

export type DecodedLightStripBuiltIn = DeviceBuiltInParameters & {
  effect: LightStripBuiltInEffect
  /** Music only, and only when asked for. */
  inputSource?: number
}

type DecodedStripAbiUnit =
  DecodedLightStripBuiltIn | (DeviceBuiltInParameters & { effect: 'Doodle'; role: DoodleRole })

/**
 * The code is also the message. `decodeLightStripBuiltIn` and the reader it creates fail with this
 * class, while the steps that belong to doodles alone throw a plain `Error` with the code as its
 * message.
 */
export class LightStripDecodeError extends Error {
  override readonly name = 'LightStripDecodeError'
  readonly code: string

  constructor(code: string) {
    super(code)
    this.code = code
  }
}

/**
 * Tags 0 to 5 have no gap, and `readStructure` relies on that when it accepts everything up to
 * `paletteId`. Tag 6 is refused as reserved.
 */
const tags = {
  payloadVersion: 0,
  speed: 1,
  intensity: 2,
  direction: 3,
  variant: 4,
  paletteId: 5,
  colors: 7,
  sensitivity: 8,
  doodleRole: 9,
  inputSource: 10,
}

/**
 * These count from 0 to 6 without a gap, so `readColor` needs only one comparison to find an
 * unknown tag.
 */
const colorTags = { source: 0, hue: 1, saturation: 2, brightness: 3, mireds: 4, x: 5, y: 6 }

const breathId = 4
const doodleId = 15

/** Values by tag. */
type Members = Map<number, number>

const failure = (code: string) => new LightStripDecodeError(code)

/**
 * Works in stages: text to bytes, bytes to members by tag, then the checks of each member. A
 * payload with a broken structure therefore fails by its structure, even if its version is wrong
 * too.
 */
export function decodeLightStripBuiltIn(
  effectId: number,
  payload: string,
  byteBudget: number,
  { musicInputSource = false }: { musicInputSource?: boolean } = {},
): DecodedLightStripBuiltIn {
  const bytes = readPayloadBytes(payload, byteBudget)
  const effect = lightStripBuiltInEffects.find(({ id }) => id === effectId)
  if (!effect) throw failure('builtin_effect')

  const isMusic = effect.name === 'Music'
  // Both must hold. Otherwise tag 10 is refused as reserved, for Music as well.
  const takesInputSource = isMusic && musicInputSource
  const { members, colors } = readStructure(new TlvReader(bytes, failure), takesInputSource)

  // The range is wider than the one valid version, so that 2 is told as a wrong version and 256 as
  // out of range.
  if (required(members, tags.payloadVersion, 0, 255) !== 1) throw failure('builtin_version')
  const speed = required(members, tags.speed, 0, 100)
  const intensity = required(members, tags.intensity, 0, 100)
  // The code is a position in the list of six directions; 6 finds nothing and is out of range.
  const direction = lightStripDirections[required(members, tags.direction, 0, 255)]
  if (!direction) throw failure('builtin_integer_range')
  // Left out, the variant is 0, but `readMusicMembers` still insists on it for Music.
  const variant = members.get(tags.variant) ?? 0
  if (variant > effect.highestVariant) throw failure('builtin_variant')
  if (required(members, tags.paletteId, 0, 254) !== 0) throw failure('builtin_palette')
  if (colors.length === 0) throw failure('builtin_colors')
  if (!isMusic && members.has(tags.sensitivity)) throw failure('builtin_sensitivity')

  return {
    payloadVersion: 1,
    effect: effect.name,
    speed,
    intensity,
    direction,
    variant,
    paletteId: 0,
    colors,
    ...(isMusic && readMusicMembers(members, takesInputSource)),
  }
}

/** A recipe's unit: an effect as above, or a doodle, which is a Breath payload that also holds a role. */
export function decodeStripAbiUnit(
  effectId: number,
  payload: string,
  byteBudget: number,
): DecodedStripAbiUnit {
  if (effectId !== doodleId) {
    return decodeLightStripBuiltIn(effectId, payload, byteBudget, { musicInputSource: true })
  }
  // The role has to go first, since the Breath decoder would refuse its tag as reserved.
  const { role, breathPayload } = takeDoodleRole(payload, byteBudget)
  const breath = decodeLightStripBuiltIn(breathId, breathPayload, byteBudget)
  // Breath has a variant 4 and is checked here for any known direction, so the doodle's narrower
  // rules come on top: reverse is fine in variant 0 and refused in variant 1.
  if (breath.variant > 3 || !stripAbiDirections('Doodle', breath.variant).includes(breath.direction)) {
    throw new Error('builtin_direction')
  }
  return { ...breath, effect: 'Doodle', role }
}

/**
 * The budget counts bytes, and two digits make one byte. The length is checked before the
 * conversion, so text that is too long is refused without being converted.
 */
function readPayloadBytes(payload: string, byteBudget: number): number[] {
  if (!isWholeNumber(byteBudget) || byteBudget < 1) throw failure('builtin_payload_budget')
  if (typeof payload !== 'string' || payload === '' || payload.length % 2 !== 0) throw failure('builtin_hex')
  if (payload.length / 2 > byteBudget) throw failure('builtin_payload_budget')
  const bytes = hexToBytes(payload)
  if (!bytes) throw failure('builtin_hex')
  return bytes
}

/**
 * Each member starts with a control byte and a tag, in any order of tags, until the end marker
 * stands where a control byte would.
 */
function readStructure(reader: TlvReader, takesInputSource: boolean) {
  const members: Members = new Map()
  // Null means that no colours were seen yet, so a second array is a duplicate even when the first
  // was empty.
  let colors: LightStripDeviceColor[] | null = null

  reader.expect(tlv.structure)
  for (let control = reader.byte(); control !== tlv.end; control = reader.byte()) {
    const tag = reader.byte()
    if (tag === tags.colors) {
      if (colors) throw failure('builtin_duplicate_tag')
      if (control !== tlv.array) throw failure('builtin_tlv_type')
      colors = readColors(reader)
    } else {
      const isKnown =
        tag <= tags.paletteId || tag === tags.sensitivity || (takesInputSource && tag === tags.inputSource)
      if (!isKnown) throw failure('builtin_reserved_tag')
      readIntegerMember(reader, control, tag, members)
    }
  }
  if (!reader.isAtEnd) throw failure('builtin_trailing_bytes')
  return { members, colors: colors ?? [] }
}

/**
 * Checks for a repeated tag before it reads the value, so the first value is never overwritten.
 * 65,536 is refused whatever width it was written in.
 */
function readIntegerMember(reader: TlvReader, control: number, tag: number, members: Members) {
  if (members.has(tag)) throw failure('builtin_duplicate_tag')
  const value = reader.integer(control)
  if (value > 65_535) throw failure('builtin_integer_range')
  members.set(tag, value)
}

function readColors(reader: TlvReader): LightStripDeviceColor[] {
  const colors: LightStripDeviceColor[] = []
  // Peeking leaves the byte unread, because `readColor` expects the start of the structure itself.
  while (reader.peek() !== tlv.end) {
    // Refuses a ninth colour before reading it. That there is at least one is checked by
    // `decodeLightStripBuiltIn`.
    if (colors.length === 8) throw failure('builtin_colors')
    colors.push(readColor(reader))
  }
  reader.expect(tlv.end)
  return colors
}

/**
 * Collects all members before judging them, since the source, which decides what else may be
 * there, can come last.
 */
function readColor(reader: TlvReader): LightStripDeviceColor {
  const members: Members = new Map()
  reader.expect(tlv.structure)
  for (let control = reader.byte(); control !== tlv.end; control = reader.byte()) {
    const tag = reader.byte()
    if (tag > colorTags.y) throw failure('builtin_color_tag')
    readIntegerMember(reader, control, tag, members)
  }

  const source = required(members, colorTags.source, 1, 3)
  const brightness = required(members, colorTags.brightness, 0, 254)
  // Runs before the source's own members are read, so a foreign member is told as
  // `builtin_color_source` even if one of its own is missing.
  const allowOnly = (...ownTags: number[]) => {
    const allowed = [colorTags.source, colorTags.brightness, ...ownTags]
    if ([...members.keys()].some((tag) => !allowed.includes(tag))) throw failure('builtin_color_source')
  }
  if (source === 1) {
    allowOnly(colorTags.hue, colorTags.saturation)
    const hue = required(members, colorTags.hue, 0, maxHueCode)
    return { source, hue, saturation: required(members, colorTags.saturation, 0, 254), brightness }
  }
  if (source === 2) {
    allowOnly(colorTags.mireds)
    return { source, mireds: required(members, colorTags.mireds, 1, maxMireds), brightness }
  }
  // Only source 3 is left: `required` has limited it to 1 to 3.
  allowOnly(colorTags.x, colorTags.y)
  const x = required(members, colorTags.x, 0, maxChromaticity)
  return { source: 3, x, y: required(members, colorTags.y, 0, maxChromaticity), brightness }
}

function readMusicMembers(members: Members, takesInputSource: boolean) {
  const sensitivity = required(members, tags.sensitivity, 0, 100)
  const inputSource = members.get(tags.inputSource) ?? 0
  if (inputSource > 1) throw failure('builtin_integer_range')
  if (!members.has(tags.variant)) throw failure('builtin_missing_field')
  return takesInputSource ? { sensitivity, inputSource } : { sensitivity }
}

/**
 * Both limits are included. A missing member and one out of range get different codes.
 */
function required(members: Members, tag: number, min: number, max: number): number {
  const value = members.get(tag)
  if (value === undefined) throw failure('builtin_missing_field')
  if (value < min || value > max) throw failure('builtin_integer_range')
  return value
}

/** Splits off the role; every other byte stays as it is, to be checked as a Breath payload. */
function takeDoodleRole(payload: string, byteBudget: number): { role: DoodleRole; breathPayload: string } {
  const bytes = typeof payload === 'string' ? hexToBytes(payload) : null
  // Written as a negation so that a budget that is NaN or undefined is refused too: every
  // comparison with it is false.
  if (!bytes || !(bytes.length <= byteBudget)) throw new Error('builtin_hex')

  const reader = new TlvReader(bytes, (code) => new Error(code))
  let role: DoodleRole | null = null
  // The first byte is copied unseen; `expect` then checks that it opens a structure.
  let breathPayload = payload.slice(0, 2)
  reader.expect(tlv.structure)
  while (reader.peek() !== tlv.end) {
    const start = reader.position
    const control = reader.byte()
    const tag = reader.byte()
    if (control === tlv.array && tag === tags.colors) {
      skipColors(reader)
    } else {
      const value = reader.integer(control)
      if (tag === tags.doodleRole) {
        // Both roles are non-empty strings, so `role` is truthy once set, and a second role member
        // is refused even if it repeats the first.
        if (role || value > 1) throw new Error('doodle_role')
        role = value === 0 ? 'fill' : 'background'
        // Skips the copying below, which is what drops the role from the Breath payload.
        continue
      }
    }
    // Positions count bytes and the text has two digits for each: a member of three bytes that
    // starts at byte 4 is digits 8 to 13.
    breathPayload += payload.slice(start * 2, reader.position * 2)
  }
  // Copies the end marker and whatever follows, so this must come before `expect` moves past the
  // marker.
  breathPayload += payload.slice(reader.position * 2)
  reader.expect(tlv.end)
  if (!reader.isAtEnd || !role) throw new Error('doodle_role')
  return { role, breathPayload }
}

/**
 * Only finds where the array ends, whose control byte and tag were already read. The colours
 * themselves are checked when the copied bytes are decoded as Breath.
 */
function skipColors(reader: TlvReader) {
  while (reader.peek() !== tlv.end) {
    reader.expect(tlv.structure)
    for (let control = reader.byte(); control !== tlv.end; control = reader.byte()) {
      reader.byte()
      // Reads the value for its width alone: a value byte that equals the end marker must not be
      // taken for the end.
      reader.integer(control)
    }
  }
  reader.expect(tlv.end)
}
