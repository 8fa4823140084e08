/*
 * Decodes payloads put together from readable hex pieces and compares the settings or the error
 * code that comes out. `payload` builds a valid text in which single members can be replaced,
 * dropped or added, and `decode` reads it as Fade with room for 200 bytes. Later tests cover Music
 * and doodles, which bring members and errors of their own.
 */
import { expect, test } from 'vitest'
import { lightStripBuiltInFingerprint } from '../color-show/fingerprints'
import { decodeLightStripBuiltIn, decodeStripAbiUnit, LightStripDecodeError } from './built-in-payload'

/**
 * One whole colour of source 1, from the byte that opens its structure to the 18 that ends it.
 */
const color = '15 24 01 00 24 00 01 24 02 FE 24 03 FE 18'
const colorsMember = `36 07 ${color} 18`
/**
 * One entry for each member, holding its control byte, tag and value: speed 32 is 50, intensity 46
 * is 70.
 */
const parts = {
  version: '24 00 01',
  speed: '24 01 32',
  intensity: '24 02 46',
  direction: '24 03 00',
  variant: '24 04 00',
  palette: '24 05 00',
  colors: colorsMember,
}
/**
 * An empty string drops a member. `more` is no key of `parts`, so it lands after all the others,
 * which is how unknown and repeated tags get in. The spaces only help the reader and are removed.
 */
const payload = (changes: Partial<typeof parts> & { more?: string } = {}) => {
  const members = Object.values({ ...parts, ...changes }).join('')
  return `15${members}18`.replaceAll(' ', '')
}
const decode = (text: string, effectId = 1) => decodeLightStripBuiltIn(effectId, text, 200)

// The hue takes two bytes here, which makes the payload 38 bytes long: a budget of 38 just fits,
// and 37 is refused.
test('reads a payload written in either case', () => {
  const text = payload({ colors: '36 07 15 24 00 01 25 01 00 00 24 02 FE 24 03 FE 18 18' })
  const decoded = decodeLightStripBuiltIn(1, text, 38)
  expect(decodeLightStripBuiltIn(1, text.toLowerCase(), 38)).toEqual(decoded)
  expect(lightStripBuiltInFingerprint(decoded)).toBe(
    '{"payloadVersion":1,"effect":"Fade","speed":50,"intensity":70,"direction":"forward","variant":0,' +
      '"paletteId":0,"colors":[{"source":1,"hue":0,"saturation":254,"brightness":254}]}',
  )
  expect(() => decodeLightStripBuiltIn(1, text, 37)).toThrow('builtin_payload_budget')
})

// Wider integers have their lowest byte first: 72 01 is 0x0172, or 370 mireds, and FF FE 00 00 is
// 65,279. The speed of 50 fills eight bytes. Effect 5 is Flow, and its missing variant is read as
// 0.
test('reads integers of every width, and the three kinds of colour', () => {
  const mireds = '15 24 00 02 25 04 72 01 24 03 01 18'
  const chromaticity = '15 24 00 03 26 05 FF FE 00 00 24 06 07 24 03 02 18'
  const text = payload({
    speed: '27 01 32 00 00 00 00 00 00 00',
    direction: '24 03 02',
    variant: '',
    colors: `36 07 ${mireds} ${chromaticity} 18`,
  })
  expect(decode(text, 5)).toMatchObject({
    effect: 'Flow',
    speed: 50,
    direction: 'ping-pong',
    variant: 0,
    colors: [
      { source: 2, mireds: 370, brightness: 1 },
      { source: 3, x: 65_279, y: 7, brightness: 2 },
    ],
  })
})

// Some codes depend on which limit is met first. A version of 2 is a wrong version, but 25 00 00
// 01 is 256, beyond one byte, and so out of range. Speed 65 is 101, one above the limit. A colour
// of source 2 that also holds a hue fails by its source, while one with 0 mireds fails by its
// range.
test.each([
  ['', 'builtin_hex'],
  ['152', 'builtin_hex'],
  [payload({ speed: '24 01 3g' }), 'builtin_hex'],
  [payload().replace(/^15/, '36'), 'builtin_tlv_type'],
  [payload().slice(0, -2), 'builtin_truncated'],
  [`${payload()}00`, 'builtin_trailing_bytes'],
  [payload({ more: '24 06 00' }), 'builtin_reserved_tag'],
  [payload({ more: '24 01 32' }), 'builtin_duplicate_tag'],
  [payload({ more: colorsMember }), 'builtin_duplicate_tag'],
  [payload({ speed: '28 01 32' }), 'builtin_tlv_type'],
  [payload({ speed: '24 01 65' }), 'builtin_integer_range'],
  [payload({ speed: '26 01 00 00 01 00' }), 'builtin_integer_range'],
  [payload({ speed: '' }), 'builtin_missing_field'],
  [payload({ version: '24 00 02' }), 'builtin_version'],
  [payload({ version: '25 00 00 01' }), 'builtin_integer_range'],
  [payload({ direction: '24 03 06' }), 'builtin_integer_range'],
  [payload({ variant: '24 04 04' }), 'builtin_variant'],
  [payload({ palette: '24 05 01' }), 'builtin_palette'],
  [payload({ more: '24 08 01' }), 'builtin_sensitivity'],
  [payload({ colors: '' }), 'builtin_colors'],
  [payload({ colors: '36 07 18' }), 'builtin_colors'],
  [payload({ colors: `36 07 ${color.repeat(9)} 18` }), 'builtin_colors'],
  [payload({ colors: '24 07 01' }), 'builtin_tlv_type'],
  [payload({ colors: '36 07 15 24 07 01 18 18' }), 'builtin_color_tag'],
  [payload({ colors: '36 07 15 24 00 02 24 04 01 24 01 00 24 03 00 18 18' }), 'builtin_color_source'],
  [payload({ colors: '36 07 15 24 00 02 24 04 00 24 03 00 18 18' }), 'builtin_integer_range'],
])('%s fails with %s', (text, code) => {
  const failure = expect.objectContaining({ name: 'LightStripDecodeError', code, message: code })
  expect(() => decode(text)).toThrow(failure)
})

// Id 15 is refused too, because this decoder looks only among the effects that can play by
// themselves.
test('an unknown effect is refused, doodles included', () => {
  for (const id of [0, 15, 16]) expect(() => decode(payload(), id)).toThrow('builtin_effect')
})

// Without an input source in the payload, `decodeStripAbiUnit` reports 0.
// `decodeLightStripBuiltIn` leaves it out by default and refuses tag 0A as reserved. Music is also
// the effect that can't go without its variant.
test('music needs its variant and sensitivity, and tells its input only to those who ask', () => {
  const music = payload({ more: '24 08 32' })
  const withInput = payload({ more: '24 08 32 24 0A 01' })
  expect(decode(music, 14)).toMatchObject({ effect: 'Music', sensitivity: 50 })
  expect(decode(music, 14)).not.toHaveProperty('inputSource')
  expect(decodeStripAbiUnit(14, music, 200)).toMatchObject({ inputSource: 0 })
  expect(decodeStripAbiUnit(14, withInput, 200)).toMatchObject({ inputSource: 1 })
  expect(() => decode(withInput, 14)).toThrow('builtin_reserved_tag')
  expect(() => decode(payload(), 14)).toThrow('builtin_missing_field')
  expect(() => decode(payload({ variant: '', more: '24 08 32' }), 14)).toThrow('builtin_missing_field')
})

// The same bytes plus the role member decode to the same settings; only `effect` and `role`
// differ.
test('a doodle is a Breath payload with a role', () => {
  const { effect, ...settings } = decode(payload(), 4)
  expect(effect).toBe('Breath')
  const doodle = decodeStripAbiUnit(15, payload({ more: '24 09 01' }), 200)
  expect(doodle).toEqual({ ...settings, effect: 'Doodle', role: 'background' })
})

// Bytes after the end are told as `doodle_role` here, not as trailing bytes, and a payload one
// byte over the budget as `builtin_hex`. Variant 4 is valid for Breath, so it is refused only
// afterwards, by the doodle's own check.
test.each([
  [payload(), 'doodle_role'],
  [payload({ more: '24 09 02' }), 'doodle_role'],
  [payload({ more: '24 09 01 24 09 01' }), 'doodle_role'],
  [`${payload({ more: '24 09 01' })}00`, 'doodle_role'],
  [payload({ more: '24 09 01' }).slice(0, -2), 'builtin_truncated'],
  [payload({ more: '24 09 01', variant: '24 04 04' }), 'builtin_direction'],
  [payload({ more: '24 09 01', direction: '24 03 05' }), 'builtin_direction'],
  ['zz', 'builtin_hex'],
  ['00'.repeat(201), 'builtin_hex'],
])('the doodle %s fails with the plain error %s', (text, code) => {
  expect(() => decodeStripAbiUnit(15, text, 200)).toThrow(new Error(code))
})

// Splitting off the role leaves the sensitivity in place. The Breath decoder then refuses it, with
// its own class of error.
test('what a doodle shares with Breath is checked as Breath', () => {
  const text = payload({ more: '24 09 01 24 08 01' })
  expect(() => decodeStripAbiUnit(15, text, 200)).toThrow(LightStripDecodeError)
  expect(() => decodeStripAbiUnit(15, text, 200)).toThrow('builtin_sensitivity')
})
