// What the strip does on a Qel command. Each gives the fields of its answer, or null for a bare success.

import {
  boolean,
  ColorFeature,
  children,
  DEFAULT_RECIPE_SCENE_ID,
  decodeQelScheduleTable,
  field,
  MATTER_EPOCH_MS,
  MAX_USER_RECIPE_SCENES,
  ORVO_BLE_MAX_SCHEDULE_ENTRIES,
  OrvoBleStatus,
  Qel,
  QelSceneCommand,
  type QelSchedule,
  type StaticColorRange,
  signed,
  type TlvNode,
  tlv,
  uint,
  validateRecipeForActiveSegments,
} from '../../light-protocol'
import type { QelEntry } from '../../light-protocol/qel/body'
import { decodeStaticRanges, recipeFromNode, recipeNode } from '../../light-protocol/qel/color-show'
import {
  activeSegmentsOf,
  changeLight,
  type StripDevice,
  type StripLight,
  StripRefusal,
  type StripShow,
} from './light-strip-state'

/**
 * A command refuses by throwing, which invokeCommand turns into a status. The fields are null when
 * the request brought none.
 */
type Command = (device: StripDevice, fields: TlvNode | null) => TlvNode | null

const lightCommands: Readonly<Record<number, Readonly<Record<number, Command>>>> = {
  [Qel.onOff]: {
    0: (device) => lit(device, { isOn: false }),
    1: (device) => lit(device, { isOn: true }),
  },
  [Qel.level]: {
    // Sets the level alone: level 0 doesn't switch the light off, and a higher level doesn't
    // switch it on.
    0: (device, fields) => lit(device, { level: numberWithin(field(fields, 0), 0, 254) }),
  },
  [Qel.color]: {
    6: (device, fields) => {
      assertColorMode(device, ColorFeature.hueSaturation)
      const hue = numberWithin(field(fields, 0), 0, 254)
      const saturation = numberWithin(field(fields, 1), 0, 254)
      // A plain colour takes the place of a running show. Without the null the show would stay in
      // the state and still be reported as active.
      return lit(device, { colorMode: 'hueSaturation', hue, saturation, show: null })
    },
    10: (device, fields) => {
      assertColorMode(device, ColorFeature.colorTemperature)
      // Mireds are a million divided by kelvins, so 154 is about 6500 K and 370 about 2700 K. Both
      // ends are allowed.
      const mireds = numberWithin(field(fields, 0), 154, 370)
      return lit(device, { colorMode: 'temperature', mireds, show: null })
    },
    [Qel.showStart]: (device, fields) => play(device, { kind: 'recipe', recipe: recipeFromNode(fields) }),
    [Qel.showStaticRanges]: (device, fields) =>
      play(device, { kind: 'static', ranges: decodeStaticRanges(fields) }),
    // Ends the show but leaves the light on or off as it was, with the colour that was set before.
    [Qel.showStop]: (device) => lit(device, { show: null }),
  },
  [Qel.scenes]: {
    [QelSceneCommand.add]: addScene,
    [QelSceneCommand.view]: viewScene,
    [QelSceneCommand.remove]: removeScene,
    [QelSceneCommand.recall]: recallScene,
    [QelSceneCommand.membership]: listScenes,
  },
  [Qel.universalSchedule]: {
    0: addSchedule,
    1: (device, fields) => replaceSchedule(device, uint(field(fields, 0)), decodeSchedule(field(fields, 1))),
    2: (device, fields) => replaceSchedule(device, uint(field(fields, 0)), null),
    // Looks the schedule up first, so an unknown id is refused, then puts in a copy with only the
    // enabled flag changed.
    3: (device, fields) => {
      const schedule = findSchedule(device, uint(field(fields, 0)))
      return replaceSchedule(device, schedule.id, { ...schedule, enabled: boolean(field(fields, 1)) })
    },
    // Succeeds on an empty table too.
    4: ({ state }) => {
      state.schedules = []
      return tlv.struct([tlv.uint(OrvoBleStatus.ok, 0)])
    },
  },
}

const clockCommands: Readonly<Record<number, Command>> = {
  0: ({ state }, fields) => {
    // The field counts microseconds from the Matter epoch while Date takes milliseconds: 5,000,000
    // becomes 5000, five seconds after the epoch.
    const utc = new Date(MATTER_EPOCH_MS + uint(field(fields, 0)) / 1000)
    // Setting the time forgets both offsets, so a peer has to send them after the time, not
    // before.
    state.clock = { utc, utcOffsetSeconds: null, dstOffsetSeconds: null }
    return null
  },
  2: (device, fields) => {
    // clockOf throws clockUnavailable before the offset is read, so the time must have been set
    // first.
    clockOf(device).utcOffsetSeconds = onlyOffset(fields)
    // Tells the peer whether this strip wants the daylight saving offset as well.
    return tlv.struct([tlv.bool(device.hardware.needsDstOffset, 0)])
  },
  4: (device, fields) => {
    clockOf(device).dstOffsetSeconds = onlyOffset(fields)
    return null
  },
}

/** The answer to setting the time zone has an item of its own. */
const timeZoneCommand = 2
const timeZoneResponse = 3

/** The answer's path and fields, or the status with which the strip refuses. */
export function invokeCommand(device: StripDevice, { path, value }: QelEntry): QelEntry {
  // The clock lives on the root endpoint and the light clusters on the strip's own. The same
  // cluster on the other endpoint finds no command and is refused as unsupported.
  const isClock = path.endpoint === Qel.rootEndpoint && path.cluster === Qel.timeSynchronization
  const commands = isClock
    ? clockCommands
    : path.endpoint === Qel.endpoint
      ? lightCommands[path.cluster]
      : null
  const command = commands?.[path.item]
  const item = isClock && path.item === timeZoneCommand ? timeZoneResponse : path.item
  try {
    if (!command) throw new StripRefusal(OrvoBleStatus.unsupported)
    if (value?.kind === 'status') throw new StripRefusal(OrvoBleStatus.invalidParameter)
    // Errors are caught for each command, so one that fails in a request with several doesn't keep
    // the others from running. What earlier ones changed stays changed.
    return { path: { ...path, item }, value: command(device, value) }
  } catch (error) {
    // What the codec can't read, or the rules of recipes and schedules forbid, is a bad parameter.
    const status = error instanceof StripRefusal ? error.status : OrvoBleStatus.invalidParameter
    // A refusal keeps the path that was asked for: a refused time zone command is answered under
    // item 2, a successful one under item 3.
    return { path, value: { kind: 'status', value: status } }
  }
}

/**
 * Goes through changeLight so that the state revision rises, even when the new values equal the
 * old. Returning null lets a command end with this call.
 */
function lit(device: StripDevice, change: Partial<StripLight>): null {
  changeLight(device, change)
  return null
}

/** A show switches the light on. */
function play(device: StripDevice, show: StripShow): null {
  // Counts the segments of a running preview, if there is one. The show is checked against them
  // before lit is called, so a refused show leaves the light untouched.
  const segments = activeSegmentsOf(device)
  if (show.kind === 'recipe') validateRecipeForActiveSegments(show.recipe, segments)
  else if (show.ranges.some(({ start, count }) => start + count > segments)) {
    throw new StripRefusal(OrvoBleStatus.segmentOutOfRange)
  }
  return lit(device, {
    show: show.kind === 'static' ? paintedOver(device.state.show, show) : show,
    isOn: true,
  })
}

type StillColors = Extract<StripShow, { kind: 'static' }>

/** Segments that aren't painted again keep their still colours. */
function paintedOver(before: StripShow | null, { ranges }: StillColors): StillColors {
  const old = before?.kind === 'static' ? before.ranges : []
  // Cuts each new range out of what is left of the old ones, so no old range covers a newly
  // painted segment. If a recipe ran before, there is nothing to keep.
  const kept = ranges.reduce((left, painted) => left.flatMap((range) => without(range, painted)), old)
  return { kind: 'static', ranges: [...kept, ...ranges].sort((a, b) => a.start - b.start) }
}

/**
 * Gives the parts before and after the painted range. Painting 3 to 6 over 0 to 9 leaves 3
 * segments from 0 and 3 from 7. Where the two don't meet, one part is the whole range and the
 * other has no positive count and is filtered out.
 */
function without(range: StaticColorRange, painted: StaticColorRange): StaticColorRange[] {
  const end = range.start + range.count
  const next = Math.max(range.start, painted.start + painted.count)
  return [
    { ...range, count: Math.min(end, painted.start) - range.start },
    { ...range, start: next, count: end - next },
  ].filter(({ count }) => count > 0)
}

function assertColorMode({ hardware }: StripDevice, feature: number): void {
  if (!(hardware.colorFeatureMap & feature)) throw new StripRefusal(OrvoBleStatus.unsupported)
}

function numberWithin(node: TlvNode | null, minimum: number, maximum: number): number {
  const value = uint(node)
  // Both limits are allowed values. Anything outside is refused rather than clamped.
  if (value < minimum || value > maximum) throw new StripRefusal(OrvoBleStatus.invalidParameter)
  return value
}

const sceneKey = (fields: TlvNode | null) => ({
  groupId: uint(field(fields, 0)),
  sceneId: uint(field(fields, 1)),
})

const isAt =
  (groupId: number, sceneId: number) =>
  (scene: { groupId: number; sceneId: number }): boolean =>
    scene.groupId === groupId && scene.sceneId === sceneId

/**
 * Scene commands that answer this way carry their status inside the fields, with the ids echoed,
 * so invokeCommand passes a failure on like any other answer.
 */
const sceneAnswer = (status: number, groupId: number, sceneId: number, more: readonly TlvNode[] = []) =>
  tlv.struct([tlv.uint(status, 0), tlv.uint(groupId, 1), tlv.uint(sceneId, 2), ...more])

function addScene(device: StripDevice, fields: TlvNode | null): TlvNode {
  const { state } = device
  const { groupId, sceneId } = sceneKey(fields)
  const recipe = recipeFromNode(field(fields, 2))
  // Leaves out the scene that is about to be overwritten, so a full table still accepts a new
  // recipe for a scene that it already holds.
  const others = state.scenes.filter((scene) => !isAt(groupId, sceneId)(scene))
  if (sceneId === DEFAULT_RECIPE_SCENE_ID) return sceneAnswer(OrvoBleStatus.readOnly, groupId, sceneId)
  if (others.length >= MAX_USER_RECIPE_SCENES) {
    return sceneAnswer(OrvoBleStatus.sceneTableFull, groupId, sceneId)
  }
  state.scenes = [...others, { groupId, sceneId, recipe }]
  return sceneAnswer(OrvoBleStatus.ok, groupId, sceneId)
}

function viewScene({ state }: StripDevice, fields: TlvNode | null): TlvNode {
  const { groupId, sceneId } = sceneKey(fields)
  const scene = state.scenes.find(isAt(groupId, sceneId))
  return scene
    ? sceneAnswer(OrvoBleStatus.ok, groupId, sceneId, [recipeNode(scene.recipe, 3)])
    : sceneAnswer(OrvoBleStatus.sceneNotFound, groupId, sceneId)
}

function removeScene({ state }: StripDevice, fields: TlvNode | null): TlvNode {
  const { groupId, sceneId } = sceneKey(fields)
  const others = state.scenes.filter((scene) => !isAt(groupId, sceneId)(scene))
  // Compared before the list is replaced below; afterwards the lengths would be equal and every
  // removal would look like a missing scene.
  const status = others.length < state.scenes.length ? OrvoBleStatus.ok : OrvoBleStatus.sceneNotFound
  state.scenes = others
  return sceneAnswer(status, groupId, sceneId)
}

function recallScene(device: StripDevice, fields: TlvNode | null): null {
  const { groupId, sceneId } = sceneKey(fields)
  const scene = device.state.scenes.find(isAt(groupId, sceneId))
  // Unlike view and remove, recall throws, so the peer gets a bare status instead of fields with
  // the ids.
  if (!scene) throw new StripRefusal(OrvoBleStatus.sceneNotFound)
  // play checks the recipe against the present segment count, so a stored scene can be refused
  // after the strip was shortened.
  return play(device, { kind: 'recipe', recipe: scene.recipe })
}

/**
 * The second field counts the free places over all groups, not just the one asked for. A group
 * without scenes gets an ok and an empty list.
 */
function listScenes({ state }: StripDevice, fields: TlvNode | null): TlvNode {
  const groupId = uint(field(fields, 0))
  const members = state.scenes.filter((scene) => scene.groupId === groupId)
  return tlv.struct([
    tlv.uint(OrvoBleStatus.ok, 0),
    tlv.uint(MAX_USER_RECIPE_SCENES - state.scenes.length, 1),
    tlv.uint(groupId, 2),
    tlv.array(
      members.map(({ sceneId }) => tlv.uint(sceneId)),
      3,
    ),
  ])
}

function addSchedule({ state }: StripDevice, fields: TlvNode | null): TlvNode {
  const schedule = decodeSchedule(field(fields, 0))
  // A schedule with the same id is replaced and doesn't count towards the limit.
  const others = state.schedules.filter(({ id }) => id !== schedule.id)
  const status = !state.clock
    ? OrvoBleStatus.clockUnavailable
    : others.length >= ORVO_BLE_MAX_SCHEDULE_ENTRIES
      ? OrvoBleStatus.scheduleTableFull
      : OrvoBleStatus.ok
  // Stored only when ok, which takes a clock that has been set. Otherwise the table stays as it
  // was and the answer names the reason beside the id.
  if (status === OrvoBleStatus.ok) state.schedules = [...others, schedule]
  return tlv.struct([tlv.uint(schedule.id, 0), tlv.uint(status, 1)])
}

function replaceSchedule(device: StripDevice, id: number, replacement: QelSchedule | null): null {
  const current = findSchedule(device, id)
  device.state.schedules = device.state.schedules.flatMap((schedule) => {
    // Puts the replacement at the place of the current entry, or drops the entry when the
    // replacement is null. An unknown id was refused above.
    if (schedule !== current) return [schedule]
    return replacement ? [replacement] : []
  })
  return null
}

export function findSchedule({ state }: StripDevice, id: number): QelSchedule {
  const schedule = state.schedules.find((entry) => entry.id === id)
  if (!schedule) throw new StripRefusal(OrvoBleStatus.scheduleNotFound)
  return schedule
}

function decodeSchedule(node: TlvNode | null): QelSchedule {
  // The codec reads whole tables, so the single schedule is wrapped in an array of one. A missing
  // node gives an empty list and is refused below.
  const [schedule] = node ? decodeQelScheduleTable(tlv.array([node])) : []
  if (!schedule) throw new StripRefusal(OrvoBleStatus.invalidParameter)
  return schedule
}

function clockOf({ state }: StripDevice) {
  if (!state.clock) throw new StripRefusal(OrvoBleStatus.clockUnavailable)
  return state.clock
}

/**
 * Reads field 0 of the first entry in the list; later entries are not looked at. The number is
 * signed because offsets can be negative.
 */
const onlyOffset = (fields: TlvNode | null) => signed(field(children(field(fields, 0), 'array')[0], 0))
