import { useDevicesStore } from '../../state/devices'
import { useErrorFeedback } from '../../state/error-feedback'
import { useGroupExecutionsStore, useSceneExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { useToastStore } from '../../state/toast'
import { useStillHere } from '../still-here'
import { createLightSwitches, type LightSwitches } from './light-switches'

/** They stay the same from draw to draw, so that the cards that are given them aren't drawn anew. */
export function useLightSwitches(): LightSwitches {
  const hub = useDevicesStore()
  const garden = useGardenStore()
  const groups = useGroupExecutionsStore()
  const scenes = useSceneExecutionsStore()
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()
  return createLightSwitches({ hub, garden, groups, scenes, notify, reportError, keepWatch })
}
