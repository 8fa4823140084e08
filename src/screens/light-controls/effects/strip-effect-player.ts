// Plays an effect on one light strip: over Bluetooth while the strip is ready there, else through the cloud.

import { mobileStripEffectIntent, stripDesignIntent } from '../../../cloud-control'
import {
  failureText,
  type LightStripSessionController,
  stripDesignBluetoothRecipe,
  throwIfAborted,
} from '../../../device-control'
import type { DeviceHub, Wish } from '../../../device-hub'
import {
  type StripCloudIntent,
  type StripCompatibility,
  type StripEffectDesign,
  type StripEffectRecord,
  type StripSegmentDesign,
  stripCloudEffectIssue,
  validateStripEffectDesign,
  withDarkRest,
} from '../../../domain'
import {
  activeSegmentCount,
  type EffectCapabilities,
  hasLightFeature,
  LightCapabilityFeature,
  type LocalLightCapabilities,
  supportsSegmentColor,
  supportsSegmentControl,
  topologyRevision,
  validateRecipeForActiveSegments,
  validateRecipeForEffectCapabilities,
} from '../../../light-protocol'
import { demandConfirmed } from '../../../state/receipt-failure'
import { tellTakenCommand } from '../taken-commands'
import type { StripEffectContext } from './contract'
import { designIssue } from './new-design'

/** The light, as it is while an effect is looked at. */
export type PlayableStrip = {
  cloud: Pick<StripEffectContext, 'signal' | 'canEdit' | 'commandBlocked' | 'state'>
  local: {
    /**
     * Decides the path: true has Bluetooth checked and used, false sends the effect through the
     * cloud.
     */
    ready: boolean
    canControl: boolean
    capabilities: LocalLightCapabilities | null
    /** Unknown without a session. */
    effects: EffectCapabilities | null
  }
}

type Saved = StripEffectRecord | null | undefined

/** Throws the code of the first thing that keeps the effect from being played now. */
export function assertPlayable({ cloud, local }: PlayableStrip, design: StripEffectDesign, record?: Saved) {
  // The order matters, because only the first failure is thrown and effectObstacle draws its
  // answer from that code: first the end of the context, then permission, then the design and its
  // record, then the strip.
  throwIfAborted(cloud.signal)
  if (!cloud.canEdit || !local.canControl) throw new Error('forbidden')
  const issue = validateStripEffectDesign(design) ?? (record ? stripCloudEffectIssue(record) : null)
  if (issue) throw new Error(issue)

  // Null is no bar to Bluetooth unless the record names a profile revision. The cloud path can't
  // do without it.
  const compatibility = compatibilityOf(design, cloud.state)
  if (local.ready) assertBluetoothPlays(local, compatibility, design, record)
  else {
    if (cloud.commandBlocked) throw new Error('cloud_feature_unavailable')
    // These intents are built only for the errors they may throw. The design is tried as an
    // unsaved one first, then as the record, since playStripEffect may send either.
    intentOf(design, compatibility)
    if (record) intentOf(design, compatibility, record)
  }
  // Comes last, so that a strip which can't play the design is reported before anything
  // designIssue finds in it.
  const lack = designIssue(design)
  if (lack) throw new Error(lack)
}

/** Why this strip can't play an effect that others can; `unread` while nobody knows what it can do. */
export type EffectObstacle = 'otherLength' | 'otherStrip' | 'unsupported' | 'unread'

/** Null also for what isn't the effect's fault: it is told elsewhere on the screen. */
export function effectObstacle(
  strip: PlayableStrip & { cloud: Pick<StripEffectContext, 'loading'> },
  design: StripEffectDesign,
  record?: Saved,
): EffectObstacle | null {
  const { cloud, local } = strip
  const mayPlay = !cloud.signal.aborted && cloud.canEdit && local.canControl
  if (!mayPlay || validateStripEffectDesign(design)) return null
  try {
    assertPlayable(strip, design, record)
    return null
  } catch (error) {
    const code = failureText(error)
    // Told even while the cloud is loading. A painting for 20 segments on a Bluetooth strip with
    // 15 active ones ends here as otherLength.
    if (code === 'effect_topology_changed') return 'otherLength'
    if (cloud.loading || code === designIssue(design)) return null
    const isOtherStrip = code === 'effect_profile_changed'
    // Without cloud state a record's profile revision is compared with nothing and fails, so that
    // failure means "not known yet" and not "another strip". Off Bluetooth, every failure that
    // gets this far without state means the same.
    if (!cloud.state && (!local.ready || isOtherStrip)) return 'unread'
    // A command still under way holds up every effect alike, so it isn't laid at this one's door.
    if (!local.ready && cloud.commandBlocked) return null
    return isOtherStrip ? 'otherStrip' : 'unsupported'
  }
}

/** The same for a schedule, which the cloud brings to the strip. Null also while the cloud hasn't told of the strip. */
export function scheduleObstacle(
  { state }: Pick<StripEffectContext, 'state'>,
  effect: StripEffectRecord,
): EffectObstacle | null {
  const compatibility = compatibilityOf(effect.content, state)
  // Without this, intentOf would throw cloud_feature_unavailable and the effect would be called
  // one for another strip.
  if (!compatibility) return null
  try {
    intentOf(effect.content, compatibility, effect)
    return null
  } catch (error) {
    return failureText(error) === 'effect_topology_changed' ? 'otherLength' : 'otherStrip'
  }
}

/** What the cloud compares a design with. */
function compatibilityOf(
  { kind }: StripEffectDesign,
  state: StripEffectContext['state'],
): StripCompatibility | null {
  // Paintings have a compatibility of their own. Every other kind, doodles included, goes by that
  // of the recipe control.
  const compatibility = kind === 'segment' ? state?.segmentCompatibility : state?.recipeControl?.compatibility
  return compatibility ?? null
}

function assertBluetoothPlays(
  { capabilities, effects }: PlayableStrip['local'],
  compatibility: StripCompatibility | null,
  design: StripEffectDesign,
  record: Saved,
) {
  if (!capabilities) throw new Error('light_capability_unavailable')
  const segmentCount = activeSegmentCount(capabilities)
  // A recipe has no length of its own, so only its record can tie it to one. Missing counts are
  // passed over, and each count that is there must equal the strip's active segments.
  const madeFor = [design.kind === 'recipe' ? null : design.segmentCount, record?.activeSegmentCount]
  if (madeFor.some((count) => count != null && count !== segmentCount)) {
    throw new Error('effect_topology_changed')
  }
  // A record without a profile revision passes. One with a revision needs the cloud's
  // compatibility even over Bluetooth, since a missing one never equals it.
  if (record?.profileRevision && record.profileRevision !== compatibility?.profileRevision) {
    throw new Error('effect_profile_changed')
  }

  // A painting is sent as segment colors and needs no recipe support, so it leaves before the
  // recipe checks. segmentTopology is called just for its error here; playStripEffect calls it
  // again for the revision.
  if (design.kind === 'segment') {
    segmentTopology(capabilities)
    return
  }
  const playsRecipes = hasLightFeature(capabilities, LightCapabilityFeature.builtinRecipe)
  if (!playsRecipes || (design.kind === 'doodle' && !capabilities.doodleMode)) {
    throw new Error('recipe_bluetooth_unsupported')
  }
  const recipe = stripDesignBluetoothRecipe(design)
  validateRecipeForActiveSegments(recipe, segmentCount)
  // While the effect capabilities are unknown this check is left out, not failed.
  if (effects) validateRecipeForEffectCapabilities(recipe, effects)
}

/** A painting names the topology that it was made for. */
function segmentTopology(capabilities: LocalLightCapabilities | null): number {
  // Compared with null below and not by truthiness, so that a revision of 0 counts as one.
  const revision = capabilities && topologyRevision(capabilities)
  const canPaint = capabilities && supportsSegmentControl(capabilities) && supportsSegmentColor(capabilities)
  if (!canPaint || revision === null) throw new Error('light_segment_unavailable')
  return revision
}

/** With a record the cloud is told which saved effect it is. */
function intentOf(
  design: StripEffectDesign,
  compatibility: StripCompatibility | null,
  record?: Saved,
): StripCloudIntent {
  // The one place where a missing compatibility becomes an error, so callers may pass on null as
  // they got it.
  if (!compatibility) throw new Error('cloud_feature_unavailable')
  return record ? mobileStripEffectIntent(record, compatibility) : stripDesignIntent(design, compatibility)
}

type PlayerHub = Pick<DeviceHub, 'ask' | 'execute' | 'getLightSession'>

type Play = {
  /**
   * A function, so that each step after a wait looks up the hub as it is then.
   */
  hub: () => PlayerHub
  lightId: string
  createId: () => string
}

/** Resolves once the light, or the cloud for it, has confirmed. */
export async function playStripEffect(
  { hub, lightId, createId }: Play,
  strip: PlayableStrip,
  design: StripEffectDesign,
  record?: Saved,
  useSaved = false,
) {
  // Checked again at the moment of playing, before anything is sent. The check takes the design as
  // given; what is sent has gone through withDarkRest.
  assertPlayable(strip, design, record)
  const { cloud, local } = strip
  const told = withDarkRest(design)
  if (!local.ready) {
    // Only with useSaved is the cloud given the record, and then the record's own content is
    // played, not the design. Otherwise the null makes intentOf send the design as an unsaved one.
    const saved = useSaved && record ? { ...record, content: withDarkRest(record.content) } : null
    const intent = intentOf(told, compatibilityOf(design, cloud.state), saved)
    const parameters = { intent, producerSignal: cloud.signal }
    const action = 'light.strip.execute'
    const receipt = await hub().execute({ deviceId: lightId }, action, parameters, 'cloud', createId())
    // Stands before tellTakenCommand, so that a receipt rejected here isn't passed on as a taken
    // command.
    demandConfirmed(receipt, 'command_ambiguous')
    tellTakenCommand(lightId, { action, parameters })
  } else {
    // Fails at once when there is no current connection, instead of after waiting for a turn.
    currentSession(hub(), lightId)
    await hub().ask([lightId], { on: true, look: true }, async (wish) => {
      // The strip may have connected anew while this waited for its turn.
      const session = currentSession(hub(), lightId)
      if (told.kind === 'segment') {
        // The revision comes from the capabilities that assertPlayable checked, not from a session
        // that may have come since. The signal goes along so that painting can stop between its
        // two commands.
        await paint({ hub, lightId, session, wish }, told, segmentTopology(local.capabilities), cloud.signal)
      } else await session.applyRecipe(lightId, stripDesignBluetoothRecipe(told))
    })
  }
  // If the context ended while the command ran, the call rejects although the light may already
  // have changed.
  throwIfAborted(cloud.signal)
}

async function paint(
  {
    hub,
    lightId,
    session,
    wish,
  }: Pick<Play, 'hub' | 'lightId'> & { session: LightStripSessionController; wish: Wish },
  { assignments }: StripSegmentDesign,
  revision: number,
  signal: AbortSignal,
) {
  // Two commands in a row under the same wish: power first, then the colors. If switching on isn't
  // confirmed, nothing is painted.
  const target = { deviceId: lightId }
  const switchedOn = await hub().execute(target, 'light.power.set', { on: true }, 'ble', undefined, wish)
  throwIfAborted(signal)
  demandConfirmed(switchedOn, 'light_unconfirmed_segments')
  // Another connection may be one with another strip length.
  if (currentSession(hub(), lightId) !== session) throw new Error('light_connection_required')

  // Each assignment becomes a range of one segment: index 7 gives start 7 and end 7. Neighbors of
  // the same color aren't merged.
  const parameters = {
    topologyRevision: revision,
    assignments: assignments.map(({ index, rgb: [red, green, blue], relativeBrightness }) => ({
      start: index,
      end: index,
      color: { red, green, blue },
      brightness: relativeBrightness,
    })),
  }
  const painted = await hub().execute(target, 'light.color.paintSegments', parameters, 'ble', undefined, wish)
  demandConfirmed(painted, 'light_unconfirmed_segments')
}

function currentSession(hub: PlayerHub, lightId: string): LightStripSessionController {
  const session = hub.getLightSession(lightId)
  // A missing session and one whose transport is no longer current end in the same error.
  if (!session?.transport.isCurrent()) throw new Error('light_connection_required')
  return session
}
