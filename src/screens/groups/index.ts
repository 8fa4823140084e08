export { commonStripGroupLightingCapabilities } from './strip-group-lighting'
export { StripsUnread } from './strips-unread'
export { useControlStates } from './use-control-states'
