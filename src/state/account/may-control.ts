import type { WorkspaceAccount } from '../active-workspace'
import { useCorvane } from './corvane-provider'

/** Owners and users switch the garden's devices and change what it holds. Guests look, as does whoever has no garden. */
export const mayControl = ({ activeYard }: Pick<WorkspaceAccount, 'activeYard'>): boolean =>
  activeYard !== null && activeYard.role !== 'guest'

export const useMayControl = (): boolean => useCorvane(mayControl)
