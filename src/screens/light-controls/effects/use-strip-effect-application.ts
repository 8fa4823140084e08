import { useDevices, useDevicesStore } from '../../../state/devices'
import { createLocalUuid } from '../../../storage/local-ids'
import type { StripEffectApplication, StripEffectContext } from './contract'
import { assertPlayable, type PlayableStrip, playStripEffect } from './strip-effect-player'
import { useLocalLightEditor } from './use-local-light-editor'

/** How one light strip, told by its local device id, plays effects. */
export function useStripEffectApplication(
  lightId: string,
  cloud: StripEffectContext,
): StripEffectApplication {
  const hub = useDevicesStore()
  const { ready, capabilities, canControl } = useLocalLightEditor(lightId)
  const effects = useDevices(
    ({ getLightSession }) => getLightSession(lightId)?.snapshot?.capabilities.effects ?? null,
  )
  const strip: PlayableStrip = { cloud, local: { ready, capabilities, canControl, effects } }

  return {
    local: { ready, capabilities },
    canApply(design, record) {
      try {
        assertPlayable(strip, design, record)
        return true
      } catch {
        return false
      }
    },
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
