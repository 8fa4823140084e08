export { commonStripGroupLightingCapabilities } from './strip-group-lighting'
export { useControlStates } from './use-control-states'
