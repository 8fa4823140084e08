import type { WifiInfo } from './wifi-info'

export type * from './wifi-info'

export const wifiInfo: WifiInfo | null = null
