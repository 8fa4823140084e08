/*
 * Spanish names for the kinds of equipment a channel can drive.
 */
import type { Catalog } from '../message-key'

/**
 * `other` gives a label for a channel that fits none of the named kinds.
 */
export const channelTypes: Catalog['channelTypes'] = {
  fountain: 'Fuente',
  irrigation: 'Riego',
  gate: 'Portón del jardín',
  garage: 'Puerta del garaje',
  valve: 'Electroválvula',
  other: 'Otro',
}
