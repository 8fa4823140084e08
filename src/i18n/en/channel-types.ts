/**
 * Maps each channel type's key to its English name.
 */
export const channelTypes = {
  fountain: 'Fountain',
  irrigation: 'Irrigation',
  gate: 'Garden gate',
  garage: 'Garage door',
  valve: 'Solenoid',
  other: 'Other',
}
