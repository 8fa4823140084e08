/*
 * Checks the numbers derived from a hardware profile and the two checks on a strip's topology.
 * Small builders make profiles that differ only in what a test is about. The topology tests share
 * one commit that is confirmed as it stands, and each failing case changes a single part of it.
 */
import { expect, test } from 'vitest'
import type { LightChannelKind } from './colors'
import type {
  LightControlDomain,
  OutputBusType,
  ProfileBus,
  ProfileChannel,
  ProfileDetail,
} from './hardware-profile'
import { logicalSegmentsForCutUnits, stripProfileFromDetail } from './strip-profile'
import { type LightTopology, validateTopologyPair, verifyCommittedTopology } from './topology'

/**
 * Only `type` matters to the code under test; `detail` replaces it for each bus.
 */
const bus: ProfileBus = {
  busId: 0,
  type: 'pwm',
  gpio: 0,
  pixelCodec: 'none',
  rzT0hNanoseconds: 0,
  rzT1hNanoseconds: 0,
  rzPeriodNanoseconds: 0,
  rzResetMicroseconds: 0,
  pwmFrequencyHertz: 0,
  pwmResolutionBits: 0,
}
const channel = (kind: LightChannelKind, domain: LightControlDomain): ProfileChannel => ({
  kind,
  domain,
  nativeBits: 8,
  busId: 0,
  busChannelIndex: 0,
})

/**
 * `channels` go to the segments and `global` to the whole strip; what is left out is empty, and
 * the id is 1.
 */
type Parts = {
  id?: number
  buses?: OutputBusType[]
  channels?: LightChannelKind[]
  global?: LightChannelKind[]
}

const detail = ({ id = 1, buses = [], channels = [], global = [] }: Parts): ProfileDetail => ({
  id,
  name: '',
  profileTableRevision: 0,
  busCount: buses.length,
  channelCount: channels.length + global.length,
  featureFlags: 0,
  cutUnitLengthTenthMillimeter: 1000,
  maxCutUnits: 100,
  activeProfileId: id,
  allowedProfileIds: [],
  buses: buses.map((type) => ({ ...bus, type })),
  channels: [
    ...channels.map((kind) => channel(kind, 'perSegment')),
    ...global.map((kind) => channel(kind, 'global')),
  ],
})

// The second row differs from the first in that blue belongs to the whole strip. Red, green and
// blue are then not complete per segment, which turns code 3 into 5. The fourth row has all three
// whites and shows that white with coolWhite is tested first.
test.each([
  { channels: ['red', 'green', 'blue', 'coolWhite', 'warmWhite'], code: 3 },
  { channels: ['red', 'green', 'coolWhite', 'warmWhite'], global: ['blue'], code: 5 },
  { channels: ['red', 'green', 'blue', 'white'], code: 2 },
  { channels: ['coolWhite', 'white', 'warmWhite'], code: 4 },
  { channels: ['red', 'green', 'blue'], code: 1 },
] as { channels: LightChannelKind[]; global?: LightChannelKind[]; code: number }[])(
  'the channels $channels have colour model $code',
  ({ code, ...channels }) => {
    expect(stripProfileFromDetail(detail(channels)).colorModel).toBe(code)
  },
)

// Only a profile whose buses are all PWM is one segment. No buses at all, or one of another type,
// leaves one segment for each of the five cut units.
test.each([
  { buses: [], segments: 5 },
  { buses: ['pwm', 'pwm'], segments: 1 },
  { buses: ['pwm', 'rzSingleWire'], segments: 5 },
] as { buses: OutputBusType[]; segments: number }[])(
  'five cut units on the buses $buses are $segments segments',
  ({ buses, segments }) => {
    expect(logicalSegmentsForCutUnits(stripProfileFromDetail(detail({ buses })), 5)).toBe(segments)
  },
)

test('known profiles have their driver and lights', () => {
  const profileOf = (id: number) => {
    const { driverProfileId, physicalLedsPerLogicalSegment } = stripProfileFromDetail(detail({ id }))
    return [driverProfileId, physicalLedsPerLogicalSegment]
  }
  // 4 isn't in the table of drivers, so it shows the fallback of 0. Only id 1 has six lights to a
  // segment.
  expect([1, 257, 513, 769, 770, 4].map(profileOf)).toEqual([
    [1, 6],
    [17, 1],
    [33, 1],
    [49, 1],
    [49, 1],
    [0, 1],
  ])
})

/**
 * Flags of 4 leave the preview bit unset, and both lengths are 40, as after a finished commit.
 */
const topology: LightTopology = {
  stripProfileId: 1,
  maxCutUnits: 100,
  committedCutUnits: 40,
  effectiveCutUnits: 40,
  flags: 4,
  previewRemainingSeconds: 0,
  topologyRevision: 0,
}
/**
 * The profile has no buses, hence one segment per cut unit and 40 segments for 40 units. The
 * expected revision is the last that fits into 16 bits: (65535 + 1) % 65536 is 0, the revision in
 * the answer.
 */
const commit = {
  result: { cutUnits: 40, activeLogicalSegments: 40, topologyRevision: 0 },
  authoritativeTopology: topology,
  stripProfile: stripProfileFromDetail(detail({})),
  expectation: { stripProfileId: 1, activeCutUnits: 40, expectedTopologyRevision: 65535 },
}

test('the revision after 65535 is 0', () => {
  // `toBe` asks for the very object that was passed in, not an equal one.
  expect(verifyCommittedTopology(commit)).toBe(commit.result)
})

// Each row upsets exactly one of the comparisons, so dropping any of them from the check makes a
// row fail.
test.each([
  ['another length in the answer', { result: { ...commit.result, cutUnits: 41 } }],
  ['another revision in the answer', { result: { ...commit.result, topologyRevision: 1 } }],
  ['other segments', { result: { ...commit.result, activeLogicalSegments: 1 } }],
  ['a preview still in force', { authoritativeTopology: { ...topology, effectiveCutUnits: 39 } }],
  ['two steps of the revision', { expectation: { ...commit.expectation, expectedTopologyRevision: 65534 } }],
  ['another profile', { expectation: { ...commit.expectation, stripProfileId: 257 } }],
  ['another length than asked for', { expectation: { ...commit.expectation, activeCutUnits: 41 } }],
])('%s does not confirm the commit', (_, difference: Partial<typeof commit>) => {
  const message = 'Authoritative topology does not confirm the requested commit'
  // The error must carry the topology that was read, which only the preview row replaces.
  const actualTopology = difference.authoritativeTopology ?? topology
  expect(() => verifyCommittedTopology({ ...commit, ...difference })).toThrow(
    expect.objectContaining({ name: 'TopologyVerificationError', message, actualTopology }),
  )
})

test('a strip longer than the light can drive is refused', () => {
  const pair = { topology, stripProfile: commit.stripProfile }
  // The limit itself is still allowed: 40 segments pass with 40 and fail with 39.
  expect(validateTopologyPair({ ...pair, maxSupportedLogicalSegments: 40 })).toBe(40)
  expect(() => validateTopologyPair({ ...pair, maxSupportedLogicalSegments: 39 })).toThrow(
    'Active strip length exceeds the device logical segment limit',
  )
})
