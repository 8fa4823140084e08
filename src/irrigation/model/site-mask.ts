// A set of sites as a number: site 1 is worth 1, site 2 is worth 2, site 3 is worth 4 and so on.

export const hasSite = (mask: number, siteNumber: number) => Math.floor(mask / worth(siteNumber)) % 2 === 1

/** The mask with the site put in or taken out. */
export function withSite(mask: number, siteNumber: number, isIncluded: boolean): number {
  if (hasSite(mask, siteNumber) === isIncluded) return mask
  return isIncluded ? mask + worth(siteNumber) : mask - worth(siteNumber)
}

const worth = (siteNumber: number) => 2 ** (siteNumber - 1)
