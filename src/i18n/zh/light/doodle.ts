import type { Catalog } from '../../message-key'

export const doodle: Catalog['light']['doodle'] = {
  canvas: '⟦⟧',
  canvasHint: '⟦⟧',
  canvasA11y: '⟦⟧',
  brush: '⟦⟧',
  eraser: '⟦⟧',
  clear: '⟦⟧',
  fillBackground: '⟦⟧',
  backgroundColor: '⟦⟧',
  fillColor: '⟦⟧',
  backgroundBrightness: '⟦⟧',
  directionEffect: '⟦⟧',
  speed: '⟦⟧',
  syncing: '⟦⟧',
  synced: '⟦⟧',
  syncFailed: '⟦⟧',
  syncFailedBody: '⟦⟧',
  effects: {
    clockwise: '⟦⟧',
    counterClockwise: '⟦⟧',
    loop: '⟦⟧',
    gradient: '⟦⟧',
    flash: '⟦⟧',
    breathe: '⟦⟧',
  },
}
