/** Ends a command that nobody wants any more, because something newer was asked for or it comes too late. */
export const outdatedWish = () => new Error('wish_outdated')

export const isOutdatedWish = (error: unknown) => error instanceof Error && error.message === 'wish_outdated'
