import type { ShowDialog } from './dialog'

export type * from './dialog'

/** Nobody is there to answer. */
export const showDialog: ShowDialog = ({ onDismiss }) => onDismiss?.()
