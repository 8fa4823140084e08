import { type ScopeCheck, throwIfAborted, type WorkspaceScope } from '../../device-control'

export type ActiveWorkspace = {
  /** Throws when no yard is active. */
  capture: () => WorkspaceScope
  /** Throws when another workspace has become active. */
  confirm: (scope: WorkspaceScope) => unknown
}

/** `check` is to be called after every wait: the caller may have gone, or the user be in another yard. */
export function enterWorkspace(
  signal: AbortSignal,
  { capture, confirm }: ActiveWorkspace,
): { scope: WorkspaceScope; check: ScopeCheck } {
  throwIfAborted(signal)
  const scope = capture()
  const check = () => {
    throwIfAborted(signal)
    confirm(scope)
  }
  return { scope, check }
}
