/**
 * English names for light effects, looked up by effect key.
 */
export const effects = {
  static: 'Steady',
  breathe: 'Breathe',
  gradient: 'Gradient',
  flow: 'Flow',
  chase: 'Chase',
}
