/** For a view under another one: neither screen readers nor keyboards reach it. */
export const covered = (isCovered: boolean) => ({ 'aria-hidden': isCovered, inert: isCovered })
