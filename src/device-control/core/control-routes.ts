/** No adapter of this app serves "lan" yet. */
export type ControlRoute = 'lan' | 'ble' | 'cloud'

export type RoutePreference = 'auto' | ControlRoute

export const automaticRoutePriority = ['lan', 'ble', 'cloud'] as const satisfies readonly ControlRoute[]

/** Null when the wanted route, or every route for "auto", is out of reach. */
export function selectControlRoute(
  preference: RoutePreference,
  availability: Partial<Record<ControlRoute, boolean>>,
): ControlRoute | null {
  const routes = preference === 'auto' ? automaticRoutePriority : [preference]
  return routes.find((route) => availability[route]) ?? null
}
