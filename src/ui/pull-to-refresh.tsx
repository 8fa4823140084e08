import { RefreshControl, type RefreshControlProps } from '../platform/views/refresh-control'
import { darkColors } from './theme'

/** For a scrolling page's `refreshControl`. */
export const PullToRefresh = (props: RefreshControlProps) => (
  <RefreshControl
    tintColor={darkColors.amberBright}
    colors={[darkColors.amberBright]}
    progressBackgroundColor={darkColors.cardPrimary}
    {...props}
  />
)
