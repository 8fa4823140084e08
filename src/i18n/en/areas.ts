/**
 * English names of garden areas, with the ready-made ones under `presets`.
 */
export const areas = {
  all: 'All',
  unassigned: 'Unassigned',
  presets: {
    front: 'Front yard',
    back: 'Backyard',
    patio: 'Patio',
    pool: 'Pool',
    garage: 'Garage',
    garden: 'Flower garden',
  },
}
