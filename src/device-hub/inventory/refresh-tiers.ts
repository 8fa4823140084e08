/** "home" and "full" read the same, and differ in which requests may share one refresh. */
export type RefreshTier = 'list' | 'home' | 'full'

export const deviceInventoryRefreshIncludes = (tier: RefreshTier) => ({
  groups: tier !== 'list',
  scenes: tier !== 'list',
})

const narrowestFirst: readonly RefreshTier[] = ['list', 'home', 'full']

export const covers = (tier: RefreshTier, requested: RefreshTier) =>
  narrowestFirst.indexOf(tier) >= narrowestFirst.indexOf(requested)
