/*
 * Spanish texts that explain why Android asks for location access when the app reads Wi-Fi data.
 */
import type { Catalog } from '../message-key'

/**
 * `fillsName` speaks of filling in the network name, `finishesSetup` of the Wi-Fi setup itself.
 */
export const wifiPermission: Catalog['wifiPermission'] = {
  title: 'Leer el Wi-Fi del teléfono',
  fillsName:
    'Android considera el nombre del Wi-Fi un dato de ubicación. Solo sirve para rellenar el nombre de la red. Tu ubicación no se guarda ni se envía.',
  finishesSetup:
    'Android considera los datos del Wi-Fi un dato de ubicación. Solo se usan para la configuración de Wi-Fi.',
  allow: 'Permitir',
  notNow: 'Ahora no',
}
