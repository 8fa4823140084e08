import type { YardRole } from '../../domain'
import type { ControllerSession } from './controller-session'
import type { ControllersSurroundings } from './surroundings'

/** What every operation of the controllers' store works with. */
export type ControllersContext = ControllersSurroundings & {
  /** Null while no yard is open, or without a backend. */
  session(): ControllerSession | null
  /** A guest where nobody is. */
  role(): YardRole
  /** Another number whenever the account or the yard has changed, also when it has changed back. */
  visit(): number
}
