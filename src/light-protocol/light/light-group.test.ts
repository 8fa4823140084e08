/*
 * Checks how the separate reports and abilities of several lights become one answer for their
 * group: power, scenes, white emitters, running scene and connection state. Most cases set members
 * against each other or leave something unknown, since that is where the rules decide.
 */
import { expect, test } from 'vitest'
import { LightCapabilityFeature } from '../messages/features'
import {
  aggregateLightGroupPower,
  commonLightGroupScenes,
  commonLightGroupWhiteEmitters,
  effectiveLightConnectionState,
  type LightMemberObservations,
  nextLightGroupPower,
  resolveLightGroupMemberPower,
  unifiedLightGroupSceneId,
} from './light-group'

/**
 * The routes disagree on purpose, so the result shows which one won.
 */
const both = { localPower: true, cloudPower: false }

// With both powers known, the later time wins: the cloud's 2000 beats 1000 even over a ready link.
// A snapshot time stands in for a missing local one, so 5000 beats 4000. Equal, missing or
// negative times leave the choice to bleReady.
test.each([
  [{}, null],
  [{ localPower: true }, true],
  [{ cloudPower: false, bleReady: true }, false],
  [{ ...both, localObservedAt: 1000, cloudObservedAt: 2000, bleReady: true }, false],
  [{ ...both, localSnapshotUpdatedAt: 5000, cloudObservedAt: 4000 }, true],
  [{ ...both, localObservedAt: 1000, cloudObservedAt: 1000, bleReady: true }, true],
  [{ ...both, cloudObservedAt: 1000 }, false],
  [{ ...both, localObservedAt: 1000, cloudObservedAt: -1, bleReady: true }, true],
] as [LightMemberObservations, boolean | null][])('a member seen as %j is on: %s', (member, power) => {
  expect(resolveLightGroupMemberPower(member)).toBe(power)
})

// A mixed group is switched off first; only a group that is wholly off is switched on. Unknown
// gives null, so nothing is sent.
test.each([
  [[], 'unknown', null],
  [[true, null], 'unknown', null],
  [[true, false], 'mixed', false],
  [[true, true], 'on', false],
  [[false, false], 'off', true],
] as const)('members %j are %s and the button sends %s', (powers, power, next) => {
  expect(aggregateLightGroupPower(powers)).toBe(power)
  expect(nextLightGroupPower(power)).toBe(next)
})

/**
 * Stored fields are spread last, so a case could replace the feature bits too.
 */
const member = (stored: object) => ({
  capabilities: { featureBits: LightCapabilityFeature.builtinRecipe, ...stored },
})

test('a group offers the scenes and parameters that every member has', () => {
  const able = member({ supportedSceneBitmap: 0xffffffff, sceneParameterFeatures: 15 })
  // 0x101 sets bits 0 and 8, which leaves two scenes, and 15 & 3 leaves the parameters 3. The
  // colour flag isn't among them, so the colour slots drop to 0.
  const modest = member({ supportedSceneBitmap: 0x101, sceneParameterFeatures: 3 })
  const scenes = commonLightGroupScenes([able, modest])
  expect(
    scenes.map(({ key, descriptor }) => [key, descriptor.parameterFlags, descriptor.customColorSlots]),
  ).toEqual([
    ['aurora', 3, 0],
    ['dream_breathe', 3, 0],
  ])
  // All 32 bits are set, so this also covers the top bit, which makes the number negative in
  // bitwise operations.
  expect(commonLightGroupScenes([able])).toHaveLength(32)
  expect(commonLightGroupScenes([able])[8]?.descriptor.customColorSlots).toBe(1)
  expect(commonLightGroupScenes([])).toEqual([])
})

test('a group has the white emitters that every member has', () => {
  const byModel = member({ colorModel: 'rgbww' })
  const withChannels = (...channels: object[]) => member({ profileDetail: { buses: [], channels } })
  const warm = withChannels({ kind: 'warmWhite', domain: 'global' })
  // The first member has no profile, so its colour model supplies both warmWhite and coolWhite;
  // the second member's profile names only warmWhite.
  expect(commonLightGroupWhiteEmitters([byModel, warm])).toEqual(['warmWhite'])
  // A profile without channels means no white emitters. It must not fall back to the colour model.
  expect(commonLightGroupWhiteEmitters([byModel, withChannels()])).toEqual([])
  expect(commonLightGroupWhiteEmitters([])).toEqual([])
})

// Null counts as 0, so one such member beside 205 breaks the match. A 0 shared by all is no scene
// either.
test.each([
  [[205, 205], 205],
  [[205, 205, null], null],
  [[0, 0], null],
  [[], null],
])('members in the scenes %j share %s', (sceneIds, scene) => {
  expect(unifiedLightGroupSceneId(sceneIds)).toBe(scene)
})

// Only 'ready' is ever replaced; other states and null pass through whether or not the light is
// usable.
test('a ready link without a usable light is reconnecting', () => {
  expect(effectiveLightConnectionState('ready', false)).toBe('reconnecting')
  expect(effectiveLightConnectionState('ready', true)).toBe('ready')
  expect(effectiveLightConnectionState('connecting', false)).toBe('connecting')
  expect(effectiveLightConnectionState(null, false)).toBeNull()
})
