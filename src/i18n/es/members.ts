import type { Catalog } from '../message-key'

export const members: Catalog['members'] = {
  installHint: 'Instalar y configurar dispositivos',
}
