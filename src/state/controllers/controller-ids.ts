/** Sorted: the list's own order may change while its controllers stay. */
export const controllerIdsOf = ({ devices }: { devices: readonly { id: string }[] }): string[] =>
  devices.map(({ id }) => id).sort()
