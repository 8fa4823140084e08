import { useDevicesStore } from '../../state/devices'
import { useErrorFeedback } from '../../state/error-feedback'
import { useGroupExecutionsStore, useSceneExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { useToastStore } from '../../state/toast'
import { useStillHere } from '../still-here'
import { createLightSwitches, type LightSwitches } from './light-switches'

export const useLightSwitches = (): LightSwitches =>
  createLightSwitches({
    hub: useDevicesStore(),
    garden: useGardenStore(),
    groups: useGroupExecutionsStore(),
    scenes: useSceneExecutionsStore(),
    notify: useToastStore().getState().notify,
    reportError: useErrorFeedback(),
    keepWatch: useStillHere(),
  })
