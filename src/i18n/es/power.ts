import type { Catalog } from '../message-key'

export const power: Catalog['power'] = {
  on: 'Encendido',
  off: 'Apagado',
  mixed: 'Encendido en parte',
  unknown: 'Estado desconocido',
  allOn: 'Encender todo',
  allOff: 'Apagar todo',
  turnOn: 'Encender',
  turnOff: 'Apagar',
  turnOnNamed: '{{name}}, encender',
  turnOffNamed: '{{name}}, apagar',
}
