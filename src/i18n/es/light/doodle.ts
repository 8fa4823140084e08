/*
 * Spanish texts for painting on a light strip segment by segment: the tools, the background, the
 * movement effects and the state of the sync. `canvasHint` promises that each stroke syncs by
 * itself, while `draftHint` leaves that promise out.
 */
import type { Catalog } from '../../message-key'

/**
 * `canvasA11y` needs both forms because the noun changes: a count of 1 gives "1 segmento", 12
 * gives "12 segmentos". The names under `effects` are one level deeper, as in
 * "doodle.effects.loop" within the light section.
 */
export const doodle: Catalog['light']['doodle'] = {
  canvas: 'Lienzo de la tira',
  canvasHint:
    'Toca o desliza sobre los segmentos con el pincel o el borrador. Cada trazo se sincroniza solo.',
  draftHint: 'Toca o desliza sobre los segmentos con el pincel o el borrador.',
  scrollHint: 'Para desplazarte, desliza sobre las flechas junto a la tira.',
  canvasA11y_one: 'Lienzo de la tira, {{count}} segmento, toca o desliza para pintar',
  canvasA11y: 'Lienzo de la tira, {{count}} segmentos, toca o desliza para pintar',
  paintFirst: 'Pinta primero la tira',
  brush: 'Pincel',
  eraser: 'Borrador',
  clear: 'Borrar todo',
  undo: 'Deshacer',
  fillBackground: 'Rellenar el fondo',
  backgroundColor: 'Fondo',
  fillColor: 'Relleno',
  backgroundBrightness: 'Brillo del fondo',
  directionEffect: 'Dirección y efecto',
  speed: 'Velocidad',
  syncing: 'Sincronizando el dibujo…',
  synced: 'Dibujo sincronizado',
  syncFailed: 'No se pudo sincronizar el dibujo',
  syncFailedBody:
    'El dispositivo no confirmó la nueva receta del dibujo. Revisa la conexión y si la tira admite dibujos.',
  effects: {
    clockwise: 'En sentido horario',
    counterClockwise: 'En sentido antihorario',
    loop: 'Ida y vuelta',
    gradient: 'Degradado',
    flash: 'Parpadeo',
    breathe: 'Respiración',
  },
}
