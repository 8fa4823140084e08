import type { CloudArea } from '../../domain'

/** Somebody else may have deleted an area since it was chosen: then it is none. */
export const knownAreaId = (areas: readonly Pick<CloudArea, 'id'>[], areaId: string | null): string | null =>
  areas.some(({ id }) => id === areaId) ? areaId : null
