/*
 * Binds the strip effect player to one light and puts its answers in a form for screens. Each
 * render joins the cloud context and the local light into one snapshot, and all checks, as well as
 * apply, work on that snapshot.
 */
import { useTx } from '../../../i18n'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { createLocalUuid } from '../../../storage/local-ids'
import type { StripEffectApplication, StripEffectContext } from './contract'
import { assertPlayable, effectObstacle, playStripEffect } from './strip-effect-player'
import { useLocalLightEditor } from './use-local-light-editor'

/** How one light strip, told by its local device id, plays effects. */
export function useStripEffectApplication(
  lightId: string,
  cloud: StripEffectContext,
): StripEffectApplication {
  const t = useTx()
  const hub = useDevicesStore()
  const { ready, capabilities, canControl } = useLocalLightEditor(lightId)
  // Null without a session or snapshot, in which case the player leaves out the check against
  // effect capabilities.
  const effects = useDevices(
    ({ getLightSession }) => getLightSession(lightId)?.snapshot?.capabilities.effects ?? null,
  )
  const strip = { cloud, local: { ready, capabilities, canControl, effects } }

  return {
    local: { ready, capabilities },
    // Turns any error from the check into false. effectIssue gives the reason, though it may be
    // null even when this is false.
    canApply(design, record) {
      try {
        assertPlayable(strip, design, record)
        return true
      } catch {
        return false
      }
    },
    effectIssue(design, record) {
      const obstacle = effectObstacle(strip, design, record)
      return obstacle && t(`stripCloud.obstacles.${obstacle}`)
    },
    // Only for unread: there, connecting over Bluetooth may tell what the cloud hasn't.
    needsConnection: (design, record) => !ready && effectObstacle(strip, design, record) === 'unread',
    apply: (design, record, useSaved) =>
      playStripEffect(
        { hub: hub.getState, lightId, createId: createLocalUuid },
        strip,
        design,
        record,
        useSaved,
      ),
  }
}
