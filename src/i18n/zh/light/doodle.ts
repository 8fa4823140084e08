/*
 * Supplies the Chinese texts for painting a light strip by segments: tools, background, speed,
 * motion effects and the state of syncing. The accessibility label carries the segment count, for
 * those who cannot see the canvas.
 */
import type { Catalog } from '../../message-key'

export const doodle: Catalog['light']['doodle'] = {
  canvas: '灯带画布',
  canvasHint: '用画笔或橡皮点按、滑过分段，每一笔都会自动同步。',
  draftHint: '用画笔或橡皮点按、滑过分段。',
  canvasA11y: '灯带涂鸦画布，共 {{count}} 段，点按或滑动涂色',
  brush: '画笔',
  eraser: '橡皮',
  clear: '清空',
  fillBackground: '填充背景',
  backgroundColor: '背景',
  fillColor: '填充',
  backgroundBrightness: '背景亮度',
  directionEffect: '方向与动效',
  speed: '速度',
  syncing: '正在同步涂鸦…',
  synced: '涂鸦已同步',
  syncFailed: '涂鸦同步失败',
  syncFailedBody: '设备未确认新的涂鸦配方，请检查连接和设备支持的功能。',
  effects: {
    clockwise: '顺时针',
    counterClockwise: '逆时针',
    loop: '往返',
    gradient: '渐变',
    flash: '闪烁',
    breathe: '呼吸',
  },
}
