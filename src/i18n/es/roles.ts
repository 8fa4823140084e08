/*
 * Spanish names of the four roles in a garden.
 */
import type { Catalog } from '../message-key'

export const roles: Catalog['roles'] = {
  owner: 'Propietario',
  user: 'Usuario',
  guest: 'Invitado',
  installer: 'Instalador',
}
