/** `name` is the one under which the phone and the browser start the app. */
export const appIdentity = { name: 'Sorvik', displayName: 'Tidro Rudidev' } as const
