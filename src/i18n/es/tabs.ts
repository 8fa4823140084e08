/*
 * Spanish tab names; `me` reads "Perfil", not a literal translation.
 */
import type { Catalog } from '../message-key'

export const tabs: Catalog['tabs'] = {
  devices: 'Dispositivos',
  scenes: 'Escenas',
  automation: 'Automatización',
  me: 'Perfil',
  home: 'Inicio',
}
