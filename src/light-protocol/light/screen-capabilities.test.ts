/*
 * Checks how stored capabilities of unknown shape are read into a complete record, and what is
 * then concluded from it. The first tests cover defaults, cleaning field by field and the features
 * that depend on others. The later ones ask the record for segment counts, colour abilities and
 * the route for colour temperature.
 */
import { expect, test } from 'vitest'
import { LightCapabilityFeature } from '../messages/features'
import {
  activeSegmentCount,
  effectiveWholeStripColorTemperatureRoute,
  lightFeatureSupport,
  localLightCapabilities,
  supportsGlobalWhite,
  supportsRgbColor,
  supportsSegmentColor,
  supportsSegmentControl,
  wholeStripColorTemperatureRoute,
  wholeStripWhiteEmitterRouting,
} from './screen-capabilities'

/**
 * Wraps the stored value as a light record, so that the tests can pass just the capabilities.
 */
const read = (capabilities: unknown) => localLightCapabilities({ capabilities })
const qelBody = LightCapabilityFeature.qelBody
/**
 * A complete topology that reading accepts; the tests add to it or spoil one field.
 */
const topology = {
  stripProfileId: 1,
  maxCutUnits: 9,
  committedCutUnits: 9,
  effectiveCutUnits: 9,
  topologyRevision: 0,
}

// An empty object, null and a plain string must all give the same full record, without throwing.
test.each([{}, null, 'nonsense'])('a record of %j leaves everything unknown or off', (capabilities) => {
  expect(read(capabilities)).toEqual({
    firmwareVersion: null,
    colorModel: 'rgb',
    channels: [],
    supportedSceneBitmap: 0,
    sceneParameterFeatures: 0,
    featureBits: 0,
    maxSupportedLogicalSegments: 1,
    topology: null,
    stripProfile: null,
    profileDetail: null,
    stableHardwareIdentity: false,
    diyProgramV1: false,
    musicMode: false,
    doodleMode: false,
    phoneMusicInput: false,
    wifiProvisioning: false,
  })
  // Even with nothing known there is one segment and RGB colour, although the channel list is
  // empty.
  expect(activeSegmentCount(read(capabilities))).toBe(1)
  expect(supportsRgbColor(read(capabilities))).toBe(true)
})

test('stored fields are put in order one by one', () => {
  // Damage is handled by field. A red channel without a minimum gets 0, while the entries with
  // kind 4 and null are dropped from the list. The topology loses its extra key and gains zeros
  // for two absent fields. One null channel makes the whole profileDetail null.
  const capabilities = read({
    firmwareVersion: ' 1.4.0 ',
    channels: [{ kind: 'red', maximum: 9 }, { kind: 4 }, null],
    topology: { ...topology, extra: 1 },
    profileDetail: { buses: [], channels: [null] },
  })
  expect(capabilities).toMatchObject({
    firmwareVersion: '1.4.0',
    channels: [{ kind: 'red', minimum: 0, maximum: 9 }],
    topology: { ...topology, flags: 0, previewRemainingSeconds: 0 },
    profileDetail: null,
  })
  // Blank text counts as no version, and a single null in a required field discards the whole
  // topology.
  expect(read({ firmwareVersion: '  ', topology: { ...topology, topologyRevision: null } })).toMatchObject({
    firmwareVersion: null,
    topology: null,
  })
})

test('scenes, music and doodles need recipes and their effects', () => {
  // The limits mix usable and unusable numbers: 3 and 0 are whole and not negative, 1.5 and -1 are
  // not. Music 3 turns on musicMode, but doodle -1 leaves doodleMode off.
  const stored = { effects: { maximumVariants: { music: 3, fire: 0, wave: 1.5, doodle: -1 } } }
  // Only the scene "fire" gets along with fire 0 and music.
  const withRecipes = { musicMode: true, doodleMode: false, supportedSceneBitmap: 1 << 4 }
  expect(read({ ...stored, featureBits: qelBody })).toMatchObject(withRecipes)
  const without = { musicMode: false, supportedSceneBitmap: 0 }
  // Without the qelBody bit the same effects count for nothing, and even the stored bitmap 7 is
  // read as 0.
  expect(read({ ...stored, supportedSceneBitmap: 7 })).toMatchObject(without)
  // As a signed 32-bit number, -1 has all bits set; the reader must return the unsigned form,
  // 0xffffffff.
  expect(read({ featureBits: qelBody, supportedSceneBitmap: -1 }).supportedSceneBitmap).toBe(0xffffffff)
})

// A stored 0 is raised to 1 and 300 is cut to the light's maximum of 120. With no stored count it
// is 9 cut units × 3 segments each = 27.
test.each([
  [{ activeLogicalSegments: 0 }, 1],
  [{ activeLogicalSegments: 300 }, 120],
  [{}, 27],
])('%j means %i segments', (stored, count) => {
  const stripProfile = {
    id: 1,
    driverProfileId: 1,
    colorModel: 1,
    logicalSegmentsPerCutUnit: 3,
    physicalLedsPerLogicalSegment: 1,
    cutUnitLengthTenthMillimeter: 1,
  }
  const capabilities = read({ maxSupportedLogicalSegments: 120, topology, stripProfile, ...stored })
  expect(activeSegmentCount(capabilities)).toBe(count)
})

const channel = (kind: string, domain: string) => ({ kind, domain })
/**
 * White appears in both domains, yellow only per segment; the routing test below depends on this
 * overlap.
 */
const whites = [channel('white', 'global'), channel('white', 'perSegment'), channel('yellow', 'perSegment')]
/**
 * Asks all the colour questions of one stored record, so that each case compares the whole set of
 * answers.
 */
const answers = (stored: object) => {
  const capabilities = read(stored)
  return {
    rgb: supportsRgbColor(capabilities),
    segmentColor: supportsSegmentColor(capabilities),
    segments: supportsSegmentControl(capabilities),
    globalWhite: supportsGlobalWhite(capabilities),
    temperature: wholeStripColorTemperatureRoute(capabilities),
  }
}

test('a colour feature map decides alone, else the profile does', () => {
  const profileDetail = { buses: [], channels: whites }
  // The profile has a global white channel, yet globalWhite is false: once a map is present, the
  // profile isn't consulted for it.
  expect(answers({ colorFeatureMap: 16, profileDetail })).toEqual({
    rgb: false,
    segmentColor: false,
    segments: true,
    globalWhite: false,
    temperature: 'native',
  })
  // Without the map, the same channels now give global white. The temperature stays native because
  // white and yellow are both there per segment.
  expect(answers({ profileDetail })).toEqual({
    rgb: false,
    segmentColor: false,
    segments: true,
    globalWhite: true,
    temperature: 'native',
  })
  // White could be driven through either domain. It is listed under the global emitters and left
  // out of the segment ones, so no emitter appears in both lists.
  expect(wholeStripWhiteEmitterRouting(read({ profileDetail }))).toEqual({
    emitters: ['white', 'yellow'],
    globalEmitters: ['white'],
    segmentEmitters: ['yellow'],
  })
})

test('a light ready over Bluetooth never takes the cloud for its colour temperature', () => {
  const tunable = read({ colorFeatureMap: 16 })
  expect(effectiveWholeStripColorTemperatureRoute(true, tunable, true)).toEqual({ source: 'ble' })
  // With the link ready but the capabilities unknown there is no route at all, even though the
  // last argument would allow the cloud.
  expect(effectiveWholeStripColorTemperatureRoute(true, null, true)).toBeNull()
  // With the link not ready, the same light goes through the cloud.
  expect(effectiveWholeStripColorTemperatureRoute(false, tunable, true)).toEqual({ source: 'cloud' })
})

// A missing featureBits field and a stored 0 must stay apart: the first means nobody knows, the
// second that the light lacks the feature.
test('a feature that was never read is unknown', () => {
  expect(lightFeatureSupport({}, qelBody)).toBe('unknown')
  expect(lightFeatureSupport({ featureBits: 0 }, qelBody)).toBe('unsupported')
  expect(lightFeatureSupport({ featureBits: qelBody }, qelBody)).toBe('supported')
})
