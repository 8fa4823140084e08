import { useGarden } from '../../state/garden'

/**
 * Whether the open garden's areas have been read. Everybody is a member of their own garden: without any member it may be
 * known by name only.
 */
export const useAreAreasKnown = () =>
  useGarden(({ activeYard: { areas, members } }) => areas.length > 0 || members.length > 0)
