/*
 * Spanish names for garden areas, including the presets, checked against the shared `Catalog`
 * type.
 */
import type { Catalog } from '../message-key'

/**
 * The preset keys are identifiers, so the wording needn't follow them: `garden` reads as a flower
 * garden.
 */
export const areas: Catalog['areas'] = {
  all: 'Todo',
  unassigned: 'Sin asignar',
  presets: {
    front: 'Jardín delantero',
    back: 'Jardín trasero',
    patio: 'Terraza',
    pool: 'Piscina',
    garage: 'Garaje',
    garden: 'Jardín de flores',
  },
}
