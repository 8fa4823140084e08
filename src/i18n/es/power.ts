import type { Catalog } from '../message-key'

export const power: Catalog['power'] = {
  // Of a light, a strip or a zone.
  on: 'Encendida',
  off: 'Apagada',
  mixed: 'Encendida en parte',
  unknown: 'Estado desconocido',
  allOn: 'Encender todo',
  allOff: 'Apagar todo',
  turnOn: 'Encender',
  turnOff: 'Apagar',
  turnOnNamed: '{{name}}, encender',
  turnOffNamed: '{{name}}, apagar',
}
