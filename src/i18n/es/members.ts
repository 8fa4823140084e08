/*
 * A single Spanish hint naming what an installer can set up.
 */
import type { Catalog } from '../message-key'

export const members: Catalog['members'] = {
  installHint: 'Configurar el Wi-Fi, el firmware y la longitud de las tiras',
}
