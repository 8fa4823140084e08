import { type AreaRoutes, frozenWhenCovered } from '../navigation'
import { WaitingScreen } from '../waiting-screen'

export const lightControlsRoutes = {
  LightDiyEditor: { screen: WaitingScreen, options: frozenWhenCovered },
  LightSegmentEditor: { screen: WaitingScreen, options: frozenWhenCovered },
} satisfies AreaRoutes
