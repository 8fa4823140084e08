// Whoever starts slow work captures the scope first and confirms it after every wait, so that nothing reaches
// the garden that the user has switched to in the meantime.

import type { YardRole } from '../../domain'

export type Workspace = {
  accountId: string
  yardId: string
  role: YardRole
}

/** The account, yard and role that were active when the work began. */
export type WorkspaceScope = Workspace & {
  key: string
  /** Rises with every change of account, yard or role, so going back to a yard doesn't revive its old scopes. */
  generation: number
}

/** Throws when the work in hand is no longer wanted. */
export type ScopeCheck = () => void

export const workspaceScopeKey = (accountId: string, yardId: string) => `${accountId}:${yardId}`

export class WorkspaceScopeGeneration {
  #generation = 0
  #current: WorkspaceScope | null = null

  /** Null when no yard is active. */
  update(workspace: Workspace | null) {
    const next = workspace && {
      accountId: workspace.accountId,
      yardId: workspace.yardId,
      role: workspace.role,
      key: workspaceScopeKey(workspace.accountId, workspace.yardId),
    }
    if (next?.key !== this.#current?.key || next?.role !== this.#current?.role) this.#generation += 1
    this.#current = next && { ...next, generation: this.#generation }
  }

  capture(): WorkspaceScope {
    if (!this.#current) throw new Error('active_workspace_required')
    return { ...this.#current }
  }

  confirm(scope: WorkspaceScope): WorkspaceScope {
    if (!this.isCurrent(scope)) throw new Error('workspace_scope_changed')
    return this.capture()
  }

  isCurrent({ key, generation }: WorkspaceScope): boolean {
    return this.#current?.key === key && this.#current.generation === generation
  }

  key(): string | null {
    return this.#current?.key ?? null
  }
}
