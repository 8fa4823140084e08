import type { Catalog } from '../message-key'

export const wifiPermission: Catalog['wifiPermission'] = {
  title: 'Leer la Wi-Fi del teléfono',
  fillsName:
    'Android considera el nombre de la Wi-Fi un dato de ubicación. Solo sirve para rellenar el nombre de la red. Tu ubicación no se guarda ni se envía.',
  finishesSetup:
    'Android considera los datos de la Wi-Fi un dato de ubicación. Solo se usan para la configuración de Wi-Fi.',
  allow: 'Permitir',
  notNow: 'Ahora no',
}
