// What all screens of an irrigation controller are drawn with.

export { MiniButton } from './mini-button'
export { InlineNotice, LoadingCard } from './notices'
export { Pane } from './pane'
export { TidroDeviceHero } from './tidro-device-hero'
export { TidroDurationSheet } from './tidro-duration-sheet'
export { type TidroTab, TidroTabBar } from './tidro-tab-bar'
export { type ConfirmResult, TidroWheelSheet } from './tidro-wheel-sheet'
export { useCollapsedDays } from './use-collapsed-days'
export { ValveWaterWave } from './valve-water-wave'
export { type TidroWheelColumn, wheelNumbers } from './wheel-columns'
